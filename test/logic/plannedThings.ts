/** The values of a case that are planned before the surgery. */
import { systemsById } from '../../devserver/data/products.ts';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { changeCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { packDate } from '../../src/core/dates.ts';
import { company } from './emptyDevice.ts';

/** A value of a case, for example its PO. */
export interface Thing {
  /** The name in messages to the user. */
  readonly name: string;
  /** Returns the value on the server. */
  readonly read: () => string;
  /** Returns the value in the open case. */
  readonly see: (openCase: OpenCase) => string;
  /** Changes the value in the open case, as the user does. */
  readonly enter: (openCase: OpenCase, value: string) => void;
  /** Changes the value on the server, as the office does. */
  readonly plan: (value: string) => void;
}

/** `theCase` returns the case on the server. */
export function plannedThings(theCase: () => SurgicalCase): readonly Thing[] {
  const systemIds = [401, 402, 403];

  // The quantity of one product system, as text. A system that the case lacks reads as '', but a
  // stored quantity of 0 reads as '0'. In the open case the ids are converted first, so '401' and
  // 401 mean the same system.
  const system = (id: number): Thing => ({
    name: systemsById.get(id)?.name ?? '',
    read: () => String(theCase().systems.find((one) => one.productSystemId === id)?.quantity ?? ''),
    see: ({ record }) => String(record.productSystems.find((one) => Number(one.id) === id)?.quantity ?? ''),
    enter(openCase, value) {
      const others = openCase.record.productSystems.filter((one) => Number(one.id) !== id);
      const name = systemsById.get(id)?.name ?? '';
      const one = { id, name, categoryId: 301, categoryName: 'Knee', quantity: Number(value) };
      // An empty value removes the system. '0' is not an empty text, so it keeps the system with
      // quantity 0. A changed system moves to the end of the list, here and in `plan`.
      changeCase(openCase, { productSystems: value ? [...others, one] : others });
    },
    plan(value) {
      const others = theCase().systems.filter((one) => one.productSystemId !== id);
      const one = { productSystemId: id, categoryId: 301, quantity: Number(value) };
      theCase().systems = value ? [...others, one] : others;
    },
  });

  // The quantity of the catalog entry at `place`. `find` looks up the entry at each use, and
  // `name` is a getter for the same reason: building the list of things reads nothing from the
  // sample company.
  const item = (place: number): Thing => {
    const find = () => company.company.sample.catalog[place] as SurgicalCase['requestedItems'][0]['item'];
    return {
      get name() {
        return find().catNum;
      },
      // Compares object identity, so a copy of the catalog entry with the same id would not match.
      // `plan` therefore stores the very object that `find` returns. The open case refers to the
      // entry by its id instead.
      read: () => String(theCase().requestedItems.find((one) => one.item === find())?.quantity ?? ''),
      see: ({ record }) =>
        String(record.requestedItems.find((one) => one.inventoryItemId === find().id)?.qty ?? ''),
      enter(openCase, value) {
        const { id, catNum } = find();
        const others = openCase.record.requestedItems.filter((one) => one.inventoryItemId !== id);
        const one = { caseId: openCase.id, inventoryItemId: id, catNum, qty: Number(value) };
        changeCase(openCase, { requestedItems: value ? [...others, one] : others });
      },
      plan(value) {
        const others = theCase().requestedItems.filter((one) => one.item !== find());
        theCase().requestedItems = value ? [...others, { item: find(), quantity: Number(value) }] : others;
      },
    };
  };

  const po: Thing = {
    name: 'PO',
    read: () => theCase().purchaseOrder,
    see: ({ record }) => record.po,
    enter: (openCase, value) => changeCase(openCase, { po: value }),
    plan(value) {
      theCase().purchaseOrder = value;
    },
  };

  /** The day or the time of the surgery. `write` converts the number that a test enters. */
  const time = (name: string, field: 'surgeryDate' | 'surgeryTime'): Thing => {
    const isDay = field === 'surgeryDate';
    // Maps a number to a day or a time. Months count from 0, so '5' gives '2031-06-05', and '31'
    // runs over to '2031-07-01'. For a time, the remainder is the hour and the quotient is the
    // minute: '30' gives 30 % 24 = 6 and 30 / 24 = 1, thus '06:01'. The times are valid and
    // distinct from 0 to 1439.
    const write = (value: string) =>
      isDay
        ? new Date(Date.UTC(2031, 5, Number(value))).toISOString().slice(0, 10)
        : `${String(Number(value) % 24).padStart(2, '0')}:${String(Math.floor(Number(value) / 24)).padStart(2, '0')}`;
    // The server keeps day and time in one text: '2031||06||05||06||01' gives the day '2031-06-05'
    // and the hour '06:01'.
    const parts = () => theCase().surgeryTime.split('||');
    const day = () => parts().slice(0, 3).join('-');
    const hour = () => parts().slice(3).join(':');
    return {
      name,
      read: isDay ? day : hour,
      see: ({ record }) => record[field],
      enter: (openCase, value) => changeCase(openCase, { [field]: write(value) }),
      plan(value) {
        // Replaces one half of the shared text and carries the other half over. Otherwise planning
        // the day would lose the time, and the reverse.
        theCase().surgeryTime = packDate(isDay ? `${write(value)} ${hour()}` : `${day()} ${write(value)}`);
      },
    };
  };

  const patient: Thing = {
    name: 'Case Identifier',
    read: () => theCase().patient,
    see: ({ record }) => record.caseIdentifier.id,
    // The identifier and the age share the object `caseIdentifier`, so each change copies the
    // other fields.
    enter: (openCase, id) =>
      changeCase(openCase, { caseIdentifier: { ...openCase.record.caseIdentifier, id } }),
    plan(value) {
      theCase().patient = value;
    },
  };

  const age: Thing = {
    name: 'Age',
    // On the server, 0 stands for no age: `plan('')` stores Number(''), which is 0, and this reads
    // it as '' again. The freight works the same way.
    read: () => String(theCase().age || ''),
    see: ({ record }) => String(Number(record.caseIdentifier.age) || ''),
    enter: (openCase, value) =>
      changeCase(openCase, { caseIdentifier: { ...openCase.record.caseIdentifier, age: value } }),
    plan(value) {
      theCase().age = Number(value);
    },
  };

  const reference: Thing = {
    name: 'Manufacturer Case ID',
    read: () => theCase().caseReference,
    see: ({ record }) => record.manufacturerCaseId,
    enter: (openCase, manufacturerCaseId) => changeCase(openCase, { manufacturerCaseId }),
    plan(value) {
      theCase().caseReference = value;
    },
  };

  const freight: Thing = {
    name: 'Freight',
    read: () => String(theCase().freight || ''),
    see: ({ record }) => String(record.freight || ''),
    enter: (openCase, value) => changeCase(openCase, { freight: Number(value) }),
    plan(value) {
      theCase().freight = Number(value);
    },
  };

  const physician: Thing = {
    name: 'Physician',
    read: () => String(theCase().physicianId),
    see: ({ record }) => String(record.physician.id),
    // The value is a position in the sample's list, wrapped at its end: with 3 physicians, '7'
    // selects position 1. `plan` uses the same formula, so equal values select the same physician
    // on both sides. `read` and `see` return the id, not the entered value.
    enter(openCase, value) {
      const { physicians } = company.company.sample;
      const { id } = physicians[Number(value) % physicians.length] as { id: number };
      changeCase(openCase, { physician: { id, name: `Dr. ${id}` } });
    },
    plan(value) {
      const { physicians } = company.company.sample;
      theCase().physicianId = physicians[Number(value) % physicians.length]?.id ?? 0;
    },
  };

  return [
    ...systemIds.map(system),
    ...[0, 1, 2].map(item),
    po,
    patient,
    age,
    reference,
    freight,
    physician,
    time('Surgery Date', 'surgeryDate'),
    time('Surgery Time', 'surgeryTime'),
  ];
}
