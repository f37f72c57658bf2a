import { expect, test } from 'vitest';
import { oneNotice, partOf, unreadNotices, WorkNotice } from '../../src/bl/unreadNotices.ts';
import { NumberedError } from '../../src/core/NumberedError.ts';
import { caseHeaders } from '../../src/database/case/caseHeaders.ts';
import { addCase } from './caseSample.ts';
import { me, session, startAnew } from './nextDevice.ts';

startAnew();

const keep = (...parts: Parameters<typeof partOf>) =>
  unreadNotices.keep(session(), new WorkNotice(parts[0], [partOf(...parts)]));

test('keeps each message once for its user until it is read, unless it is no longer true', async () => {
  for (const id of [5001, 5002]) {
    await addCase(me, id);
    await caseHeaders.updateNoSave(me, id, id, '*');
    await keep({ number: 1081, text: 'Not sent.' }, id, true);
  }
  await keep({ number: 1002, text: 'Off line.' }, 5001, true);
  for (let time = 0; time < 2; time++) {
    await unreadNotices.keep(
      session(),
      new NumberedError(undefined, 'A colleague has recorded these as well.'),
    );
  }
  const read = async () => oneNotice(await unreadNotices.read(session()));
  expect((await read())?.text.split('\n\n')).toEqual([
    'Case #5002: Not sent. (1081)',
    'Case #5001: Off line. (1002)',
    'A colleague has recorded these as well.',
  ]);
  expect(await unreadNotices.read({ ...session(), userId: 8 })).toEqual([]);
  for (const id of [5001, 5002]) await caseHeaders.updateNoSave(me, id, id, '');
  const last = await read();
  expect(last?.text).toBe('A colleague has recorded these as well.');
  await unreadNotices.remove(session(), last as NumberedError);
  expect(await read()).toBeUndefined();
});
