/** The pages on which the user chooses an address or a replenishment method. */
import { html, nothing } from 'lit-html';
import type { Named, OpenCase } from '../../bl/case/openCase.ts';
import { getReplenishTo, getShipTo } from '../../bl/usage/usageAddresses.ts';
import { noMethod, type ReplenMethod } from '../../bl/usage/usageChoices.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { replenShippingMethods } from '../../database/lists/replenShippingMethods.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { choiceRow, classLabel, tapRow } from '../rows.ts';

interface ChoiceList<Choice> {
  readonly id: string;
  /** The label key of the heading. */
  readonly heading: string;
  readonly read: (openCase: OpenCase) => Promise<readonly Choice[]>;
  readonly text: (choice: Choice) => unknown;
}

interface Shown<Choice> {
  readonly chosenId: Id;
  readonly onChoose: (choice: Choice) => void;
  /** Undefined until the choices are read. */
  readonly choices: readonly Choice[] | undefined;
}

function choicePage<Choice extends { readonly id: Id }>({ id, heading, read, text }: ChoiceList<Choice>) {
  return casePage<Shown<Choice>>({
    id,
    record: { chosenId: 0, onChoose: () => undefined, choices: undefined },
    backId: `backBtn${id.replace('c', 'C')}`,
    body: (_, { chosenId, onChoose, choices }) => html`<div class="content">
      <h2 class=${heading}>${label(heading)}</h2>
      <ul class="list" role="radiogroup" aria-label=${label(heading)}>
        ${choices?.map((choice) =>
          choiceRow({
            id: `${id}${choice.id}`,
            group: id,
            name: text(choice),
            isChosen: isSameId(choice.id, chosenId),
            onChoose() {
              if (!isSameId(choice.id, chosenId)) onChoose(choice);
              pageFramework.goBack();
            },
          }),
        )}
        ${choices?.length === 0 ? html`<li class="empty" role="none">${label('lbl_nothing_found_to_display')}</li>` : nothing}
      </ul>
    </div>`,
    async read(openCase) {
      const choices = await read(openCase).catch((error): Choice[] => {
        log(error);
        return [];
      });
      return { choices };
    },
  });
}

export const addressPage = (id: string, heading: string, read: ChoiceList<Named>['read']) =>
  choicePage({ id, heading, read, text: ({ name }) => name });

const methodPage = (id: string) =>
  choicePage<ReplenMethod>({
    id,
    heading: 'lbl_repl_ship_methods',
    read: async ({ userId }) => [...(await replenShippingMethods.selectAll(userId)), noMethod],
    // The entry for "no method" is blank. Screen readers need a name for it.
    text: ({ id, name, description }) =>
      id === noMethod.id
        ? html`<span role="img" aria-label=${label('txt_not_applicable')}></span>`
        : html`<span>${name}<br /><small>${description}</small></span>`,
  });

/** The pages for items that the user scans. */
export const inventoryLocationPage = addressPage(
  'caseDetailList_usage_inventoryLocation',
  'a_inventory_loc',
  getReplenishTo,
);
export const shipToLocationPage = addressPage(
  'caseDetailList_usage_shipToLocation',
  'a_ship_to_location',
  getShipTo,
);
export const replShipMethodsPage = methodPage('caseDetailList_usage_replShipMethods');

/** The pages for items that the user selects from a list. */
export const typeReplToPage = addressPage(
  'caseDetailList_usage_type_repl_to',
  'lbl_replen_to_location',
  getReplenishTo,
);
export const typeShipToPage = addressPage('caseDetailList_usage_type_ship_to', 'lbl_ship_to_loc', getShipTo);
export const typeReplenMethodPage = methodPage('caseDetailList_usage_type_replen_method');

/** The pages for one usage line. */
export const lineInventoryLocationPage = addressPage(
  'caseDetailList_usage_list_inventoryLocation',
  'a_inventory_location',
  getReplenishTo,
);
export const lineShipToLocationPage = addressPage(
  'caseDetailList_usage_list_shipToLocation',
  'a_ship_to_location',
  getShipTo,
);

interface ChoiceLink<Choice> {
  readonly id: string;
  /** The label key of the row's name. */
  readonly name: string;
  readonly valueId: string;
  readonly list: CasePage<Shown<Choice>>;
  readonly chosen: Choice | undefined;
  readonly isGreyed?: boolean;
  readonly onChoose: (choice: Choice) => void;
}

/** Returns a row that shows the current choice and opens the list. */
export const choiceLink = <Choice extends { readonly id: Id; readonly name: string | null }>(
  openCase: OpenCase,
  { id, name, valueId, list, chosen, isGreyed = false, onChoose }: ChoiceLink<Choice>,
) =>
  tapRow({
    id,
    name: classLabel(name),
    value: chosen?.name,
    valueId,
    kind: 'next',
    isGreyed,
    onTap: () => list.open(openCase, { chosenId: chosen?.id ?? '', onChoose }),
  });

/** Returns no row if the branch does not let users choose the method. */
export const methodLink = (openCase: OpenCase, link: Omit<ChoiceLink<ReplenMethod>, 'name'>) =>
  openCase.settings.shipMethodAtItemLevelEnabled
    ? choiceLink(openCase, { ...link, name: 'lbl_usage_replen_ship_method' })
    : nothing;
