/**
 * Plays random films of boxes in front of the camera. `FILMS=1000 npx vitest run labelSimulation` plays more films and
 * prints all mistakes.
 */
import { beforeAll, expect, test } from 'vitest';
import { type Hand, makeFilm, size, unitName } from './handFilm.ts';
import { fillCatalog, play, settings } from './labelFilm.ts';

beforeAll(fillCatalog);

/** The milliseconds in which the app must add a label after all its barcodes were readable. */
const patience = 2000;
/** The milliseconds after `patience` in which the app must tell the user why a label is not added. */
const timeToTell = 500;

const hands: readonly (Hand & { readonly name: string })[] = [
  { name: 'the label in the middle', aim: 'label', pauses: [70, 220] },
  { name: 'the barcodes in the middle', aim: 'barcode', pauses: [70, 220] },
  { name: 'only two pictures a second', aim: 'label', pauses: [400, 550] },
];

test.each(hands)('adds the boxes that the user shows to the camera: $name', async ({ name, ...hand }) => {
  const films = Number(process.env.FILMS ?? 30);
  const totals = { shown: 0, entered: 0, wrongLot: 0, neighbour: 0, doubled: 0, late: 0, silent: 0 };
  const faults: string[] = [];
  const note = (kind: keyof typeof totals, seed: number, unit: string) => {
    totals[kind]++;
    faults.push(`${kind}: ${unit}, film ${seed}`);
  };
  for (let seed = 1; seed <= films; seed++) {
    const { frames, shown, printed } = makeFilm(seed, hand);
    const { entries, words } = await play(frames, settings, size);
    const units = entries.map(({ now, unit }) => ({ now, unit: unitName(unit) }));
    totals.shown += shown.length;
    totals.entered += units.length;
    const left = shown.map(({ unit }) => unit);
    for (const { unit } of units) {
      if (left.includes(unit)) left.splice(left.indexOf(unit), 1);
      else if (!printed.has(unit)) note('wrongLot', seed, unit);
      else note(shown.some((one) => one.unit === unit) ? 'doubled' : 'neighbour', seed, unit);
    }
    for (const { unit, start, end, wholeAt } of shown) {
      const isIn = ({ now }: { now: number }) => now >= start && now < end;
      const entry = units.filter(isIn).find((one) => one.unit === unit);
      if ((entry?.now ?? end) - wholeAt < patience) continue;
      note('late', seed, unit);
      if (end - wholeAt > patience + timeToTell && !words.some(isIn)) note('silent', seed, unit);
    }
  }
  if (process.env.FILMS) console.log(name, totals, faults.join('\n'));
  // Even if the user holds the phone badly, the app must tell the user why a label is late, and must never add a wrong
  // lot or a box twice.
  else expect(faults.filter((fault) => /^(wrongLot|doubled|silent)/.test(fault))).toEqual([]);
});
