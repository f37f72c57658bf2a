/** Shows the kits of a product system and the items in each kit. This information is only on the server. */
import { html, type TemplateResult } from 'lit-html';
import type { Named, OpenCase } from '../../bl/case/openCase.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { underOverlay } from '../../core/background.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { type Kit, readKitProfile } from '../../synchronization/case/kitProfile.ts';
import { casePage } from './casePage.ts';
import { itemText } from './itemLine.ts';

interface KitProfile {
  readonly kits: readonly Kit[];
}

const kitRows = ({ id, name, productSystemName, items }: Kit): TemplateResult => html`
  <h2>${name}</h2>
  <p class="hint">${label('lbl_product_system')}: ${productSystemName}</p>
  <ul id="ulCatalog_${id}" class="list">
    ${items.map(
      ({ catalogNumber, catalogDescription, quantity }) => html`<li class="line">
        <span class="itemText">${itemText({ catalog: catalogNumber, description: catalogDescription })}</span>
        <output aria-label="${label('lbl_quantity')} ${quantity}">\u00D7${quantity}</output>
      </li>`,
    )}
  </ul>
`;

export const kitProfilePage = casePage<KitProfile>({
  id: 'caseDetailList_productsSystems_showItems',
  record: { kits: [] },
  backId: 'backBtnCaseDetailList_productsSystems_showItems',
  body: (_, { kits }) => html`<div id="ulMainShowItemns" class="content">${kits.map(kitRows)}</div>`,
});

export async function showKitProfile(openCase: OpenCase, { id, name }: Named): Promise<void> {
  if (!isOnline()) throw new NumberedError(2086, message('msgErrorImagingInOfflineMode'));
  const isStillHere = pageFramework.thisVisit();
  await underOverlay(async () => {
    const kits = await readKitProfile(id).catch(log);
    if (!isStillHere() || kits === undefined) return;
    if (kits) kitProfilePage.open(openCase, { kits });
    else toastMsg.productSystemKitFamilyLink(name);
  });
}
