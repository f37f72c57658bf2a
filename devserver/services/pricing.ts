/** Services for the prices of used units, and for the contracts that can change these prices. */
import { branches, companies } from '../data/branches.ts';
import { priceExceptionCodes } from '../data/codes.ts';
import { markAsChanged } from '../data/sample.ts';
import type { SurgicalCase, UsageLine } from '../data/surgicalCase.ts';
import { requireCase } from './caseUpload.ts';
import { fieldSeparator, unpackFields } from './packedTexts.ts';
import type { Services } from './service.ts';

const pricesLocked = 3;

/**
 * `share` is the part of the list price that remains to be paid: at 0.85, a list price of 200
 * becomes 170. The first contract is also the fallback for an unknown contract id.
 */
const contracts = [
  { contractId: 1101, contractName: 'Regional agreement', share: 0.85 },
  { contractId: 1102, contractName: 'Capped construct, "all in"', share: 0.8 },
];

function priceLine(line: UsageLine) {
  return {
    caseUsageItemId: line.id,
    catalog: line.catalog,
    description: line.description,
    lotCode: line.lotCode,
    price: line.price,
    contractName: line.contractName,
    businessUnitId: line.companyId,
    showCasePricingType: 'true',
  };
}

const capNames: Readonly<Record<number, string>> = { 1: 'Primary', 3: 'Bill of materials' };

/** Returns the price of a line by a contract. Every third line without a cap is in no contract and keeps its price. */
function contractPriceText(
  line: UsageLine,
  index: number,
  contractId: number,
  { branchId }: SurgicalCase,
): string {
  const contract = contracts.find((candidate) => candidate.contractId === contractId) ?? contracts[0];
  // Rounds to whole cents: 19.99 at a share of 0.85 is 16.9915 and becomes 16.99.
  const price = Math.round(line.listPrice * (contract?.share ?? 1) * 100) / 100;
  const { capTypeId } = line;
  const capName = capNames[capTypeId] ?? '';
  // `index` is the position among the lines asked for, not in the usage of the case. So the same
  // line can be covered in one request and left out in another. Without caps, the positions 2, 5
  // and 8 are left out.
  const isCovered = capTypeId > 0 || index % 3 !== 2;
  const proposed = priceExceptionCodes.find((code) => code.branchId === branchId && code.type === '0');
  // The fields are read by position, so each line must give all 15 of them. `join` writes an
  // undefined value, such as a missing exception code, as an empty text and so keeps the later
  // fields in place.
  return [
    line.catalog,
    isCovered ? price : line.price,
    isCovered ? contract?.contractName : '',
    line.companyId,
    line.id,
    capTypeId || '',
    capName,
    capTypeId ? line.id : '',
    isCovered ? price : '',
    0,
    index === 0 || capTypeId ? proposed?.id : '',
    1,
    1,
    isCovered ? 1 : 0,
    capName && `${capName}: ${line.description}`,
  ].join(fieldSeparator);
}

export const pricingServices: Services = {
  getCaseUsagePricing: (parameters, { sample }) =>
    requireCase(sample, parameters).usage.map((line) => ({
      ...priceLine(line),
      discrepancyCode: line.priceException || '',
    })),

  // Questions and their answers alternate in one flat list.
  getCasePricingType: () => ['Is this a revision surgery?', 'false', 'Does a price cap apply?', 'false'],

  getCaseMultipleContract(parameters, { sample }) {
    const { usage, branchId } = requireCase(sample, parameters);
    // Sums list prices, not the current prices, so the result stays the same after
    // `updateCaseUsagePricing`. Two units at 100 and one at 50 give 250, which the contracts turn
    // into 212.5 and 200.
    const total = usage.reduce((sum, line) => sum + line.listPrice * line.quantity, 0);
    // The first used line decides the company for all contracts. A case without usage gets an
    // empty name.
    const company = companies.find(({ id }) => id === usage[0]?.companyId);
    // The middle part of `referenceKey` is the position of the branch counted from 1, or 0 for a
    // branch that is not in the list.
    return {
      contracts: contracts.map(({ contractId, contractName, share }) => ({
        contractId,
        contractName,
        constructPrice: Math.round(total * share * 100) / 100,
        priceProgramId: contractId + 100,
        referenceKey: `R-${branches.findIndex((branch) => branch.branchId === branchId) + 1}-${contractId}`,
        businessUnitName: company?.name ?? '',
      })),
    };
  },

  getCappedContractPricing(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters);
    // Both sides are compared in upper case, so the case of the letters in a catalog number does
    // not matter.
    const asked = new Set(parameters.texts('catalogNumbers').map((number) => number.toUpperCase()));
    return {
      prices: surgicalCase.usage
        .filter((line) => asked.has(line.catalog.toUpperCase()))
        .map((line, index) => contractPriceText(line, index, parameters.number('contractId'), surgicalCase)),
    };
  },

  updateCaseUsagePricing(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters);
    for (const text of parameters.texts('data')) {
      const fields = unpackFields(text);
      // Fields are read by position: 0 is the id of the line, 1 the price, 2 the exception code, 3
      // the contract name, and 13 a flag that clears the contract name. A record with an unknown
      // id is skipped, and the remaining ones still apply.
      const line = surgicalCase.usage.find(({ id }) => id === Number(fields[0]));
      if (!line) continue;
      line.price = Number(fields[1]);
      // An empty code is stored as 0, which `getCaseUsagePricing` sends as an empty text again.
      line.priceException = Number(fields[2]);
      line.contractName = fields[13] === 'true' ? '' : (fields[3] ?? '');
    }
    // This status is set even if no record matched a line.
    surgicalCase.usageStatus = pricesLocked;
    markAsChanged(surgicalCase, sample);
    return surgicalCase.usage.map(priceLine);
  },
};
