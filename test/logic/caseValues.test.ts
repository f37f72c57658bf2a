/*
 * Checks the text that is packed from a case's product systems, and the status that is stored for
 * given systems and kits.
 */
import { expect, test } from 'vitest';
import { packProductSystems } from '../../src/bl/case/caseValues.ts';
import { storedStatus } from '../../src/database/case/caseDetailFull.ts';
import { sampleCase } from './openCaseSample.ts';

/**
 * Name and quantity differ from entry 11 in `stored`, so a result shows which source each value
 * came from.
 */
const knee = { id: 11, name: 'Knee', categoryId: 5, categoryName: 'Knees', quantity: 2 };
const stored = '9||11||5||1~~11||Knee, long||5||1';

test.each([
  ["keeps the server's product systems if the page has never shown any", [], [], stored],
  ['stores an empty text if the user has removed the last product system', [], [knee], ''],
  ["stores a product system with the server's description", [knee], [knee], '11||Knee, long||5||2'],
  ['stores "null" as the description of a new product system', [{ ...knee, id: 12 }], [], '12||null||5||2'],
])('%s', (_, now, before, text) => {
  // The first two rows both end with an empty list; only this earlier record tells "never shown"
  // from "removed".
  const { record: original } = sampleCase({ productSystems: before });
  const openCase = sampleCase({ productSystems: now }, { original, assignedProdSystems: stored });
  expect(packProductSystems(openCase)).toBe(text);
});

// The last row combines systems with a TEMP-1 kit, yet 4 stays; only 7 turns into 1 here.
test.each([
  [7, '', '80||Kit', 7],
  [7, stored, '', 1],
  [7, '', '80||TEMP-1', 1],
  [4, stored, '80||TEMP-1', 4],
])(
  'stores status $3 for a case that has status %i, the systems "%s" and the kits "%s"',
  (caseStatusID, assignedProdSystems, assignedKits, to) => {
    expect(storedStatus({ caseStatusID, assignedProdSystems, assignedKits })).toBe(to);
  },
);
