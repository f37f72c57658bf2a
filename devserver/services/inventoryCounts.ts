/** Services for the stock of a location, and for counting it. */
import { currencyCode } from '../data/products.ts';
import type { CountBatch, Sample } from '../data/sample.ts';
import { stockOf } from '../data/stock.ts';
import { decodePicture } from './packedTexts.ts';
import { takeBatch } from './referenceLists.ts';
import type { Parameters, Services } from './service.ts';

function readSignature(parameters: Parameters, side: string): Buffer | undefined {
  const data = parameters.text(`${side}SignatureData`);
  return data ? decodePicture(data) : undefined;
}

/** Returns the lines of units that were not stored before, and remembers these units. */
function takeNew(lines: readonly string[], { countedUnits }: Sample): string[] {
  // The filter also changes `countedUnits`. Because each id is added at once, a unit that occurs
  // twice in the same request is kept only the first time. The set belongs to the sample and not
  // to a batch, so a unit stored in one batch is left out of all later ones.
  return lines.filter((line) => {
    // The unique id is the last field of a line. A line without a separator is its own id.
    const uniqueId = line.split('||').at(-1) ?? '';
    const isNew = !countedUnits.has(uniqueId);
    countedUnits.add(uniqueId);
    return isNew;
  });
}

export const inventoryCountServices: Services = {
  getWarehouseInventoryV2(parameters, { sample }) {
    const { hasMore, members } = takeBatch(stockOf(parameters.number('warehouseId'), sample), parameters);
    return { hasMore, warehouseInventoryWSes: members.map((line) => ({ ...line, currencyCode })) };
  },

  // Stores nothing and only confirms how many entries have arrived.
  postCycleCount: (parameters) => parameters.list('cycleCountDetail').length,

  postInventoryCountWarehouse(parameters, { sample, origin }) {
    const sentId = parameters.number('batchId');
    // A missing or zero id starts a new batch. An id that is sent but not stored creates a batch
    // under that same id.
    const batchId = sentId || sample.nextId();
    const batch: CountBatch = sample.countBatches.get(batchId) ?? {
      warehouseId: parameters.number('warehouseID'),
      createdDate: new Date(sample.now()).toISOString(),
      notes: '',
      lines: [],
      signatures: {},
    };
    const lines = parameters.texts('inventoryScanDetail');
    // Lines add up over several requests, while the notes are replaced each time, even by an empty
    // text.
    batch.lines.push(...takeNew(lines, sample));
    batch.notes = parameters.text('notes');
    for (const side of ['salesRep', 'account']) {
      const picture = readSignature(parameters, side);
      // A request without a signature keeps the one stored earlier, so the two sides can sign in
      // separate requests.
      if (picture) batch.signatures[side] = picture;
    }
    sample.countBatches.set(batchId, batch);
    const urlOf = (side: string) =>
      batch.signatures[side] ? `${origin}/signatures/${batchId}/${side}.png` : '';
    // `count` covers all lines received, including those that `takeNew` has left out because they
    // were stored before.
    return {
      count: lines.length,
      batchId,
      accountSignatureUrl: urlOf('account'),
      salesRepSignatureUrl: urlOf('salesRep'),
    };
  },

  getInventoryCountStatus(parameters, { sample }) {
    const batch = sample.countBatches.get(parameters.number('batchId'));
    const open = 1;
    return { status: open, createdDate: batch?.createdDate ?? new Date(sample.now()).toISOString() };
  },
};
