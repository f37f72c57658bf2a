/** The page on which the user chooses the place to count. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { label } from '../../core/labels.ts';
import { inParts } from '../../core/lists.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { customerFooter } from '../customerFooter.ts';
import { inSight } from '../inSight.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { tapRow } from '../rows.ts';

interface PlaceRow {
  readonly id: number;
  readonly name: string;
  /** Shown below the name of the place. */
  readonly branchName?: string | undefined;
  readonly onTap: () => unknown;
}

interface PlaceList {
  /** Undefined until the list has been read. */
  readonly places: readonly PlaceRow[] | undefined;
}

const placeRow = ({ id, name, branchName, onTap }: PlaceRow): TemplateResult =>
  tapRow({
    id: `place${id}`,
    name: html`<span>${name}${branchName && html`<small>${branchName}</small>`}</span>`,
    kind: 'next',
    onTap,
  });

export function placeList(
  id: string,
  backId: string,
  read: () => Promise<readonly PlaceRow[]>,
): Page<PlaceList> {
  const self: Page<PlaceList> = page<PlaceList>({
    id,
    record: { places: undefined },
    view: ({ places }) => html`
      ${pageHeader({
        title: label('lbl_inventory_count_header'),
        back: { id: backId, onTap: pageFramework.goBack },
      })}
      <div class="content">
        <h2 class="lbl_locations">${label('lbl_locations')}</h2>
        <div class="list">
          ${inParts(places ?? [], 50).map(
            (part) => html`<ul class="names" ${inSight(part.length, () => part.map(placeRow))}></ul>`,
          )}
          ${places?.length === 0 ? html`<p class="empty">${label('lbl_nothing_found_to_display')}</p>` : nothing}
        </div>
      </div>
      ${customerFooter()}
    `,
    arrive: async () => self.change({ places: await read() }),
  });
  return self;
}
