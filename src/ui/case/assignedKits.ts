/** Shows the kits that the server has assigned to a case, and the items in each kit. Nothing can be changed here. */
import './papers.css';
import { html } from 'lit-html';
import {
  assignedKitsDetailNextPage,
  assignedKitsDetailPreviousPage,
  getAssignedKits,
  getKitItems,
  type KitPage,
} from '../../bl/case/assignedKits.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { AssignedKitRow } from '../../database/case/assignedKits.ts';
import type { KitItemRow } from '../../database/case/KitItems.ts';
import { tapRow } from '../rows.ts';
import { scrollList, setPullActions, withPullStrips } from '../scrollLists.ts';
import { type CasePage, casePage } from './casePage.ts';

const wrapper = 'caseDetailList_assignedKits_detailScrollWrapper';

async function openKit(openCase: OpenCase, kit: AssignedKitRow): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  const shown = await getKitItems(kit);
  if (isStillHere()) kitContentsPage.open(openCase, { shown });
}

export const assignedKitsPage = casePage({
  id: 'caseDetailList_assignedKits',
  record: { kits: [] as readonly AssignedKitRow[] },
  backId: 'btnCaseDetailListAssignedKitsBack',
  body: (openCase, { kits }) => html`<div class="content">
    <h2 id="a_assigned_kits">${label('a_assigned_kits')}</h2>
    <ul id="ulCaseDetailListAssignedKits" class="list">
      ${kits.map((kit) =>
        tapRow({
          id: `assignedKit${kit.id}`,
          name: html`<span>${kit.name}</span>`,
          kind: 'next',
          onTap: () => openKit(openCase, kit),
        }),
      )}
    </ul>
  </div>`,
  read: async (openCase) => ({ kits: await getAssignedKits(openCase) }),
});

const kitItem = ({ catNum, lotCode, desc, rfid }: KitItemRow) => html`<li class="paper">
  <strong>${catNum}</strong>
  <span>${label('lbl_lot_code')}: ${lotCode}</span>
  <span>${desc}</span>
  <span>${label('txt_rfid')}: ${rfid}</span>
</li>`;

interface KitContents {
  readonly shown: KitPage | undefined;
}

export const kitContentsPage: CasePage<KitContents> = casePage<KitContents>({
  id: 'caseDetailList_assignedKits_detail',
  record: { shown: undefined },
  backId: 'btnCaseDetailListAssignedKitsDetailBack',
  body: (_, { shown }) => html`<div id=${wrapper} class="content">
    ${withPullStrips(
      wrapper,
      html`<h2 id="lblCaseDetailListAssignedKits">${shown?.kit.name}</h2>
        <ul id="ulCaseDetailListAssignedKitsDetail" class="list">${shown?.items.map(kitItem)}</ul>`,
      { hasPrevious: shown !== undefined && shown.offset > 0, hasNext: shown?.hasNext === true },
    )}
  </div>`,
});

async function turnPage(read: (shown: KitPage) => Promise<KitPage>): Promise<void> {
  const { shown } = kitContentsPage.record;
  if (!shown) return;
  const next = await read(shown);
  // Stop if the user has opened another kit meanwhile.
  if (kitContentsPage.record.shown !== shown) return;
  kitContentsPage.change({ shown: next });
  scrollList(wrapper).scrollTo(0);
}

setPullActions(wrapper, {
  pullDownAction: () => turnPage(assignedKitsDetailPreviousPage),
  pullUpAction: () => turnPage(assignedKitsDetailNextPage),
});
