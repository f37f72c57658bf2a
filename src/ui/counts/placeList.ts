/** Where the place is chosen whose stock is counted. */
import { html, type TemplateResult } from 'lit-html';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { customerFooter } from '../customerFooter.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { emptyRow, tapRow } from '../rows.ts';

interface PlaceRow {
  readonly id: number;
  readonly name: string;
  /** Stands below the name. */
  readonly branchName?: string | undefined;
  readonly onTap: () => unknown;
}

interface PlaceList {
  /** Nothing until the list was read. */
  readonly places: readonly PlaceRow[] | undefined;
}

const placeRow = ({ id, name, branchName, onTap }: PlaceRow): TemplateResult =>
  tapRow({
    id: `place${id}`,
    name: html`<span class="place">${name}${branchName && html`<small>${branchName}</small>`}</span>`,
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
        <ul class="list">${places?.map(placeRow)} ${places && emptyRow(places)}</ul>
      </div>
      ${customerFooter()}
    `,
    arrive: async () => self.change({ places: await read() }),
  });
  return self;
}
