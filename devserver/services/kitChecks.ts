/** Services that the app uses while a case is planned: the search for a physician, and the check for available kits. */
import { isoMinute } from '../data/dateTexts.ts';
import { systemsById } from '../data/products.ts';
import { requireCase } from './caseUpload.ts';
import type { Parameters, Services } from './service.ts';

/** A product system without available kits, so that the kit check can also fail. */
const unavailableSystemId = 403;

/** Physicians in the public registry who are not in the company's list yet. */
const registryPeople = [
  {
    number: '1900500017',
    first: 'Ann',
    last: 'Lee',
    city: 'Port Ellery',
    state: 'OH',
    field: 'Orthopaedic Surgery',
  },
  {
    number: '1900500025',
    first: 'Anneliese',
    last: 'Leeuwenhoek',
    city: 'Harlan Springs',
    state: 'IA',
    field: 'Hand Surgery',
  },
  {
    number: '1900500033',
    first: 'Rónán',
    last: "O'Dell",
    city: 'Port Ellery',
    state: 'OH',
    field: 'Sports Medicine',
  },
  {
    number: '1900500041',
    first: 'Wren',
    last: 'Lee',
    city: 'Sainte-Odile',
    state: 'ME',
    field: 'Orthopaedic Trauma',
  },
];

/**
 * Returns the matching people of `registryPeople`. The app sends the URL of a search in the public registry. Only the
 * query of this URL is used, and the URL itself is never opened.
 */
function searchRegistry(parameters: Parameters) {
  const asked = new URLSearchParams(parameters.text('path').split('?')[1] ?? '');
  const begins = (value: string, name: string) =>
    value.toLowerCase().startsWith((asked.get(name) ?? '').replace('*', '').trim().toLowerCase());
  return registryPeople.filter(
    ({ number, first, last, city, state }) =>
      begins(number, 'number') &&
      begins(first, 'first_name') &&
      begins(last, 'last_name') &&
      begins(city, 'city') &&
      begins(state, 'state'),
  );
}

export const kitCheckServices: Services = {
  checkCaseEntityAvailability: (parameters, { sample }) => ({
    hospitalAvailable: sample.hospitals.some(({ id }) => id === parameters.number('hospitalId')),
  }),

  /** Returns one entry for each requested kit. */
  checkKitsATPService: (parameters, { sample }) =>
    requireCase(sample, parameters).systems.flatMap(({ productSystemId, quantity }) =>
      Array.from({ length: quantity }, () => ({
        productSystemId,
        promised: productSystemId === unavailableSystemId ? 0 : 1,
      })),
    ),

  /** Returns 07:30 on the next working day, because all kits are available again by then. */
  getAdjustedSurgeryDateTime(parameters) {
    const date = new Date(`${isoMinute(parameters.text('surgeryDate'))}Z`);
    do date.setUTCDate(date.getUTCDate() + 1);
    while (date.getUTCDay() % 6 === 0);
    return `${date.toISOString().slice(0, 'YYYY-MM-DD'.length)}T07:30`;
  },

  getProdSysKitProfile(parameters, { sample }) {
    const system = systemsById.get(parameters.number('productSystemId'));
    const items = sample.catalog.filter((item) => item.productSystemId === system?.id);
    return {
      productSystemKitProfileWS: system
        ? items.map((item, index) => ({
            kitId: system.id * 10 + (index % 2),
            kitName: index % 2 ? `${system.code} sizers` : `${system.code} implants`,
            productSystemName: system.name,
            inventoryItemId: item.id,
            catalogNumber: item.catNum,
            catalogDescription: item.description,
            quantity: 1 + (index % 3),
          }))
        : null,
    };
  },

  getNPIData: (parameters) =>
    JSON.stringify({
      results: searchRegistry(parameters).map(({ number, first, last, field }) => ({
        number,
        basic: { first_name: first, last_name: last },
        taxonomies: [{ desc: field }],
      })),
    }),
};
