/**
 * Draws the rows for the address, the method, the arrival day and the recipient of a shipment from the branch of the
 * case or from the loaner bank.
 */
import { html, type TemplateResult } from 'lit-html';
import type { Named, OpenCase } from '../../bl/case/openCase.ts';
import { readShippingLists, type ShippingLists } from '../../bl/case/shippingLists.ts';
import { i18nDateFormatDisplayOnly, packDate, packedDay, unpackDate } from '../../core/dates.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { arrivalDays } from '../../synchronization/case/fittingShipment.ts';
import { pickDay } from '../dateTimePickers.ts';
import { classLabel, fieldRow, tapRow } from '../rows.ts';
import { addressPage, choiceLink } from '../usage/choicePages.ts';

const choicePage = (id: string, heading: string, list: keyof ShippingLists) =>
  addressPage(id, heading, async (openCase) => (await readShippingLists(openCase))[list]);

const destination = 'lbl_select_shipment_destination';
const method = 'lbl_select_shipment_method';

export const localPages = {
  shipTo: choicePage('caseDetailList_local_shipLocations', destination, 'addresses'),
  shipVia: choicePage('caseDetailList_local_shipMethods', method, 'localMethods'),
};
export const loanerBankPages = {
  shipTo: choicePage('caseDetailList_LB_shipLocations', destination, 'addresses'),
  shipVia: choicePage('caseDetailList_LB_shipMethods', method, 'loanerBankMethods'),
};
export const shippingChoicePages = [...Object.values(localPages), ...Object.values(loanerBankPages)];

interface ShippingRows {
  readonly values: ShippingInstructions;
  readonly addresses: readonly Named[];
  readonly methods: readonly Named[];
  readonly pages: typeof localPages;
  /** The beginning of all label keys, as in "lbl_LB_shipTo". */
  readonly labels: 'lbl_local' | 'lbl_LB';
  readonly ids: Readonly<Record<'shipTo' | 'shipVia' | 'arriveBy' | 'arriveByValue' | 'attention', string>>;
  readonly isLocked?: boolean;
  readonly onChange: (values: ShippingInstructions) => void;
}

const chosenOf = (list: readonly Named[], id: Id | null | undefined) =>
  list.find((one) => isSameId(one.id, id));

async function pickArrival(openCase: OpenCase, { values, labels, onChange }: ShippingRows): Promise<void> {
  const day = packedDay(values.arriveByDate);
  const chosen = await pickDay(label(`${labels}_arriveBy`), day, arrivalDays(openCase.record.surgeryDate));
  if (chosen && chosen !== day) onChange({ arriveByDate: packDate(chosen) });
}

export function shippingRows(openCase: OpenCase, rows: ShippingRows): TemplateResult {
  const { values, addresses, methods, pages, labels, ids, isLocked = false, onChange } = rows;
  return html`
    ${choiceLink(openCase, {
      id: ids.shipTo,
      name: `${labels}_shipTo`,
      valueId: `${labels}_shipToChoice`,
      list: pages.shipTo,
      chosen: chosenOf(addresses, values.shipToAddressId),
      isGreyed: isLocked,
      onChoose: ({ id }) => onChange({ shipToAddressId: id }),
    })}
    ${choiceLink(openCase, {
      id: ids.shipVia,
      name: `${labels}_shipVia`,
      valueId: `${labels}_shipViaChoice`,
      list: pages.shipVia,
      chosen: chosenOf(methods, values.shippingMethodId),
      isGreyed: isLocked,
      onChoose: ({ id }) => onChange({ shippingMethodId: id }),
    })}
    ${tapRow({
      id: ids.arriveBy,
      name: classLabel(`${labels}_arriveBy`),
      value: unpackDate(values.arriveByDate)?.format(i18nDateFormatDisplayOnly()),
      valueId: ids.arriveByValue,
      kind: 'next',
      isGreyed: isLocked,
      onTap: () => pickArrival(openCase, rows),
    })}
    ${fieldRow({
      id: ids.attention,
      name: label(`${labels}_attention`),
      value: values.attention ?? '',
      maxLength: 50,
      isLocked,
      onChange: (attention) => onChange({ attention }),
    })}
  `;
}
