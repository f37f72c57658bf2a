/*
 * Checks what surrounds a case (photos, forms, kits, tracking links and the photo viewer), mostly
 * against a development server that the tests start and whose data they can inspect. A photo is
 * prepared and kept on the device, then uploaded at once or with a later sync, and the next
 * download of the photo list settles which waiting photos the server already has. Before each test
 * the server is reset, the tables are emptied, and user 1007 is signed in on line with one case.
 * Faults are ordered through company.dev('reply'), and each order affects one answer of the named
 * service, so a repeated attempt meets a working server. Such an order must therefore be placed
 * just before the call it is meant for.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ReplyOrder } from '../../devserver/devSwitches.ts';
import {
  assignedKitsDetailNextPage,
  assignedKitsDetailPreviousPage,
  getKitItems,
} from '../../src/bl/case/assignedKits.ts';
import { requestForm } from '../../src/bl/case/caseForms.ts';
import {
  deletePhoto,
  getPhotoListAll,
  imagingFromTheServer,
  readThumbnail,
} from '../../src/bl/case/casePhotos.ts';
import { type Tracking, trackingLink } from '../../src/bl/case/shipmentTracking.ts';
import {
  dropPhoto,
  endSent,
  loadWaitingPhotos,
  preparePhoto,
  sendWaitingPhotos,
  updatePhoto,
  waitingPhotos,
} from '../../src/bl/case/waitingPhotos.ts';
import { loadingCaseFromTheServer } from '../../src/bl/sync/caseSync.ts';
import { composedDownloads } from '../../src/bl/sync/composedDownloads.ts';
import { caseHeaders } from '../../src/database/case/caseHeaders.ts';
import { KitItems } from '../../src/database/case/KitItems.ts';
import { waitingPhotos as table } from '../../src/database/case/waitingPhotos.ts';
import { clearDatabase } from '../../src/database/clearing.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { startDatabases } from '../../src/database/start.ts';
import { keepOnStage, turnBy, wholePicture, zoomBy } from '../../src/ui/case/photoViewer.ts';
import { addCase, emptyTables } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';
import { sampleCase } from './openCaseSample.ts';

/**
 * Plain text in Base64 instead of a real picture, which is enough because the compression is
 * replaced.
 */
const jpeg = btoa('a new photo');

// Node cannot compress pictures.
vi.mock(import('../../src/platform/pictures.ts'), async (load) => ({
  ...(await load()),
  // Every photo taken in these tests gets the same content, so the app cannot tell two of them
  // apart by their pictures.
  compressUntilSizeAndResolutionLimit: async () => jpeg,
  thumbnail: async () => 'small',
}));

const caseId = 2101;
const openCase = sampleCase({}, { userId: 1007, id: caseId });
let company: Client;

beforeAll(async () => {
  company = await openCompany();
});
afterAll(() => company.close());

// The download comes last because it needs the case, the session and the on-line mode that the
// lines before it set up.
beforeEach(async () => {
  await company.dev('reset');
  await emptyTables();
  await addCase(1007, caseId);
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 1007, sessionId: 'S1007-1' });
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  await imagingFromTheServer(openCase);
});

/**
 * Reads the photos from the server's own data, so the result shows what really arrived and not
 * what the app believes.
 */
const photos = (id = caseId) => company.company.sample.cases.get(id)?.photos ?? [];

async function take() {
  const photo = await preparePhoto(openCase, new Blob());
  // preparePhoto() returns nothing if another user has signed in meanwhile. That would make the
  // test pointless, so it stops here.
  if (!photo) throw new Error('No photo.');
  return photo;
}

test('does not store a photo twice on the server if the answer to the first upload was lost', async () => {
  const before = photos().length;
  const photo = await take();
  // With 'after' the server stores the photo and then loses the answer. With true, as in later
  // tests, the photo does not get stored at all.
  await company.dev('reply', { service: 'updatePhoto', drop: 'after' });
  await expect(updatePhoto(photo)).rejects.toMatchObject({ number: 1006 });
  expect(waitingPhotos(openCase)).toEqual([photo]);
  // The second attempt must find out that the photo is already there, or the server would have two
  // more photos instead of one.
  await updatePhoto(photo);
  await imagingFromTheServer(openCase);
  expect([photos().length, waitingPhotos(openCase)]).toEqual([before + 1, []]);
});

test('shows a photo once if the answer to its upload was lost, and does not download its picture', async () => {
  const photo = await take();
  await company.dev('reply', { service: 'updatePhoto', drop: 'after' });
  await expect(updatePhoto(photo)).rejects.toMatchObject({ number: 1006 });
  // Here the download of the list alone has to recognise the photo, without a second upload.
  await imagingFromTheServer(openCase);
  expect(waitingPhotos(openCase)).toEqual([]);
  // Empties the log of requests, so that what is read below can only come from the next call.
  await fetch('/dev/requests', { method: 'DELETE' });
  // 'small' is the thumbnail made on the device, so it was carried over to the id that the server
  // gave the photo.
  expect(await readThumbnail(photos().at(-1)?.id ?? 0)).toBe('small');
  expect(await company.requests()).toEqual([]);
});

test('keeps a sent photo when the user deletes an unsent photo with the same picture', async () => {
  const before = photos().length;
  const [first, second] = [await take(), await take()];
  await company.dev('reply', { service: 'updatePhoto', drop: true });
  // The second photo never reaches the server, and then the first one does. Deleting the second
  // must not remove the first from the server merely because the pictures are equal.
  await expect(updatePhoto(second)).rejects.toMatchObject({ number: 1006 });
  await updatePhoto(first);
  await dropPhoto(second);
  await imagingFromTheServer(openCase);
  expect([photos().length, waitingPhotos(openCase)]).toEqual([before + 1, []]);
});

test.each([
  ['while it is being sent', { delay: 0.2 }],
  ['while it is being sent, and the answer is then lost', { drop: 'after', delay: 0.2 }],
])('removes a photo from the server if the user deletes the photo %s', async (_, reply) => {
  const before = photos().length;
  const photo = await take();
  await company.dev('reply', { service: 'updatePhoto', ...reply });
  // Not awaited, so that the deletion starts while the delayed upload is still under way.
  const sending = updatePhoto(photo);
  const dropping = dropPhoto(photo);
  // The photo vanishes from the list at once, before the server has answered.
  expect(waitingPhotos(openCase)).toEqual([]);
  // Both calls must succeed. Even a lost answer is no error for the user here, who no longer wants
  // the photo.
  await Promise.all([sending, dropping]);
  expect([photos().length, waitingPhotos(openCase)]).toEqual([before, []]);
});

test('shows a deleted photo again if the server may have it, but cannot delete it now', async () => {
  const photo = await take();
  await company.dev('reply', { service: 'updatePhoto', drop: 'after' });
  await expect(updatePhoto(photo)).rejects.toMatchObject({ number: 1006 });
  // Deleting first needs the server's list to find out whether the photo arrived. If that request
  // fails, the photo has to come back into view, or it would stay on the server unnoticed.
  await company.dev('reply', { service: 'getCasePhotoList', status: 500 });
  await expect(dropPhoto(photo)).rejects.toMatchObject({ number: 2071 });
  expect(waitingPhotos(openCase)).toEqual([photo]);
  // Counted after the upload, so it includes the photo, and the deletion leads to one less.
  const before = photos().length;
  await dropPhoto(photo);
  expect([photos().length, waitingPhotos(openCase)]).toEqual([before - 1, []]);
});

test('shows an unsent photo only in its case, and only to its own user', async () => {
  const photo = await take();
  // Asks for the waiting photos of a case that differs from openCase in the given values only.
  const seen = (changes: Partial<typeof openCase>) => waitingPhotos({ ...openCase, ...changes });
  expect([seen({}), seen({ id: 2102 }), seen({ userId: 1008 })]).toEqual([[photo], [], []]);
  // Users and cases of another company can have the same ids.
  currentSession.save({ ...currentSession.select(), customer: 'south' });
  expect(seen({})).toEqual([]);
});

test('keeps a photo for its own user if somebody else signs in before the photo is ready', async () => {
  const earlier = waitingPhotos(openCase).length;
  // The case still belongs to user 1007 while the session is now that of user 1008.
  currentSession.save({ ...currentSession.select(), userId: 1008, sessionId: 'S1008-2' });
  expect(await preparePhoto(openCase, new Blob())).toBeUndefined();
  // The photo is kept under the owner of the case. The count is relative, as other photos may be
  // waiting already.
  expect(waitingPhotos(openCase)).toHaveLength(earlier + 1);
});

test.each([
  ['was sent', {}, 0],
  ['was not sent', { status: 500 }, 1],
])('does not tell the next user that a photo of the former user %s', async (_, reply, left) => {
  const photo = await take();
  // Already includes the photo just taken, which explains the -1 at the end: one less if it was
  // sent, the same number if not.
  const earlier = waitingPhotos(openCase).length;
  await company.dev('reply', { service: 'updatePhoto', delay: 0.2, ...reply });
  const sending = updatePhoto(photo);
  const own = currentSession.select();
  currentSession.save({ ...own, userId: 1008, sessionId: 'S1008-2' });
  // The result is false instead of an error even when the server fails, so that user 1008 gets no
  // message about somebody else's photo.
  expect(await sending).toBe(false);
  currentSession.save(own);
  endSent();
  expect(waitingPhotos(openCase)).toHaveLength(earlier - 1 + left);
});

test('sends a photo once with the next sync if the phone has closed the app before', async () => {
  const before = photos().length;
  // The number of bytes in the decoded picture, which is 11 for this text.
  const size = atob(jpeg).length;
  // Writes the photo straight into the table, as a closed app would have left it. No object in
  // memory knows about it.
  const leave = () => table.add(1007, { caseId, thumbnail: 'small', size }, jpeg);
  await leave();
  await sendWaitingPhotos(currentSession.select());
  await imagingFromTheServer(openCase);
  expect([photos().length, await table.select(1007)]).toEqual([before + 1, []]);
  // The server already has the photo, but the app was closed before the answer arrived.
  const id = await leave();
  // The ids that the server had before the upload. The server now has one photo more than this
  // list, and that one must be recognised as the waiting photo, so it is not sent again.
  const others = JSON.stringify(
    photos()
      .slice(0, before)
      .map(({ id }) => id),
  );
  await table.update({ id, others, isSent: 0, isDropped: 0 });
  await sendWaitingPhotos(currentSession.select());
  await imagingFromTheServer(openCase);
  expect([photos().length, await table.select(1007)]).toEqual([before + 1, []]);
});

test('sends a photo that was taken before an update of the app when the cases are downloaded', async () => {
  const before = photos().length;
  await table.add(1007, { caseId, thumbnail: 'small', size: 9 }, jpeg);
  // No direct call sends the photo here. The download does so on its own without waiting for it,
  // hence the repeated check below.
  await composedDownloads.cases('north', 1007, currentSession.select().sessionId, undefined);
  await vi.waitFor(() => expect(photos()).toHaveLength(before + 1));
});

test('sends a new photo to the right case after a reset has deleted an earlier photo', async () => {
  const session = currentSession.select();
  // Clears the databases and sets them up again. The session was read beforehand and is saved
  // again at the end, so that the same user is signed in.
  const startAfresh = async () => {
    await startDatabases();
    await clearDatabase();
    await startDatabases();
    await createCustomer('north');
    currentSession.save(session);
  };
  await startAfresh();
  // This photo belongs to case 2101 and is lost with the next reset.
  await take();
  await startAfresh();
  const next = 2103;
  await addCase(1007, next);
  const before = photos().length;
  // The app does this at the first sign-in after the reset.
  await loadWaitingPhotos(currentSession.select());
  await preparePhoto({ ...openCase, id: next }, new Blob());
  await sendWaitingPhotos(currentSession.select());
  // Case 2101 must gain nothing, and the one new photo must be in case 2103.
  expect([photos().length, photos(next).length]).toEqual([before, 1]);
});

test("does not replace the photos of a case with another case's photos that arrive late", async () => {
  const next = { ...openCase, id: 2102 };
  const picture = Buffer.from(jpeg, 'base64');
  // Photo 77 exists only in the other case, which makes it a mark for whose list the app is
  // showing.
  company.company.sample.cases.get(next.id)?.photos.push({ id: 77, picture, category: 0, comments: '' });
  await company.dev('reply', { service: 'getCasePhotoList', delay: 0.3 });
  // Started first but answered last, because the order delays the first request by 0.3 seconds.
  const late = imagingFromTheServer(openCase);
  await imagingFromTheServer(next);
  // The late answer has to be in before the check, or the test could pass without it.
  await late;
  expect(await getPhotoListAll(next)).toContain(77);
});

const noConnection = 'No connection. The next Case Sync sends the photo.';
const unexpected = 'Unexpected error. The next Case Sync tries again.';

// No answer, a broken connection and a web page instead of data all count as having no connection.
// Status 500 is an unexpected error, and a faultstring is passed on to the user together with the
// error number.
test.each<[string, ReplyOrder, string]>([
  ['without a connection', { service: 'getCasePhotoList', drop: true }, noConnection],
  ['over a connection that breaks', { service: 'updatePhoto', drop: true }, noConnection],
  ['in a guest network', { service: 'updatePhoto', text: '<html>Welcome</html>' }, noConnection],
  ['to a server that fails', { service: 'getCasePhotoList', status: 500 }, unexpected],
  ['to a server that cannot store it', { service: 'updatePhoto', status: 500 }, unexpected],
  [
    'to a server that refuses it with a reason',
    { service: 'updatePhoto', body: { faultstring: 'Disk full' } },
    'Update Photo sync to server: Disk full\n\n2037',
  ],
])(
  'tells the user why a photo was not sent %s, and sends it with the next Case Sync',
  async (_, reply, why) => {
    const before = photos().length;
    const photo = await take();
    await company.dev('reply', reply);
    await expect(updatePhoto(photo)).rejects.toMatchObject({
      number: 1006,
      text: `There was a problem saving the image to the server: ${why}`,
    });
    // The ordered fault is used up, so this sync can send the photo, even the one refused before.
    // It does not wait for the upload, so the check below is repeated until the photo is there.
    await loadingCaseFromTheServer('refresh');
    await vi.waitFor(() => expect(photos()).toHaveLength(before + 1));
  },
);

test('sends a photo that the device cannot store, and asks the user to keep the app open until then', async () => {
  const before = photos().length;
  // Only the next attempt to store a photo fails. The photo then exists in memory alone, which is
  // why the message asks the user to keep the app open.
  vi.spyOn(table, 'add').mockRejectedValueOnce(new Error('No room.'));
  const photo = await take();
  await company.dev('reply', { service: 'updatePhoto', drop: true });
  await expect(updatePhoto(photo)).rejects.toMatchObject({
    text: expect.stringContaining('Please keep the app open until the photo is sent.'),
  });
  // Sends the photo from memory, as the table has no row for it.
  await sendWaitingPhotos(currentSession.select());
  await imagingFromTheServer(openCase);
  expect([photos().length, waitingPhotos(openCase)]).toEqual([before + 1, []]);
});

test('keeps a photo until the user signs in again if the session has ended', async () => {
  const photo = await take();
  // Both services answer with the fault 'Session', and the upload then asks the user to sign in
  // again instead of reporting a failed photo.
  for (const service of ['getCasePhotoList', 'getCaseStatusCodes']) {
    await company.dev('reply', { service, body: { faultstring: 'Session' } });
  }
  await expect(updatePhoto(photo)).rejects.toThrow('sign in again');
  expect(waitingPhotos(openCase)).toEqual([photo]);
});

test('stops sending photos if the server does not answer, but continues after a single photo that fails', async () => {
  const before = photos().length;
  const [first] = [await take(), await take(), await take()];
  const sendAll = async () => {
    await sendWaitingPhotos(currentSession.select());
    // Sent photos can still be in the list until the next download, so they are filtered out to
    // count those that are really left.
    return [photos().length - before, waitingPhotos(openCase).filter(({ isSent }) => !isSent).length];
  };
  // Two requests in a row without an answer end the whole round, so none of the three photos is
  // sent.
  for (const service of ['getCasePhotoList', 'getCaseService']) {
    await company.dev('reply', { service, drop: true });
  }
  expect(await sendAll()).toEqual([0, 3]);
  // Here only one upload breaks. The first photo fails and the other two follow, which gives two
  // sent and one left.
  await company.dev('reply', { service: 'updatePhoto', drop: true });
  expect(await sendAll()).toEqual([2, 1]);
  expect(first.isSent).toBe(false);
});

test('sends a refused photo when the user tries again, and only once after two taps', async () => {
  const before = photos().length;
  const photo = await take();
  await company.dev('reply', { service: 'updatePhoto', body: { faultstring: 'Disk full' } });
  await expect(updatePhoto(photo)).rejects.toMatchObject({ text: expect.stringContaining('Disk full') });
  // Two taps at the same moment must share one upload. After the refusal the photo was still
  // waiting, so it can be sent now.
  await Promise.all([updatePhoto(photo), updatePhoto(photo)]);
  expect(photos()).toHaveLength(before + 1);
  // The number of photos stored with the case on the device is right without another download.
  expect(await caseHeaders.selectImageCount(1007, caseId)).toBe(before + 1);
});

test('deletes a photo on the device only after the server has deleted it', async () => {
  await updatePhoto(await take());
  await imagingFromTheServer(openCase);
  const ids = await getPhotoListAll(openCase);
  const last = ids.at(-1) ?? 0;
  await company.dev('reply', { service: 'postDeletePhoto', status: 500 });
  await expect(deletePhoto(openCase, last)).rejects.toMatchObject({ number: 2071 });
  // After the failed deletion the list on the device must be unchanged, or the photo would be
  // hidden here and still exist on the server.
  expect(await getPhotoListAll(openCase)).toEqual(ids);
  await deletePhoto(openCase, last);
  expect(await getPhotoListAll(openCase)).toEqual(ids.slice(0, -1));
  expect(await caseHeaders.selectImageCount(1007, caseId)).toBe(photos().length);
});

test('downloads a form as a PDF file, and refuses to do so off line', async () => {
  const nobody = { companyIds: [], emailIds: [] };
  const { name, content } = await requestForm(openCase, 'SurgeryEntryForm', nobody);
  // The content is a data URL. The part after the comma is Base64, and a PDF file begins with
  // %PDF.
  expect([name, atob(content.split(',')[1] ?? '').slice(0, 4)]).toEqual([
    'CaseNo-2101-SurgeryEntryForm.pdf',
    '%PDF',
  ]);
  setUp.set({ ...defaultPreferences, appMode: 'offLine' });
  await expect(requestForm(openCase, 'SalesOrderForm', nobody)).rejects.toMatchObject({ number: 2007 });
});

test('shows the items of a kit page by page, and stops at the last page', async () => {
  // The catalogue numbers run from 100 to 150. A page holds 50 items, so the 51st, number 150, is
  // alone on the second page.
  const items = Array.from({ length: 51 }, (_, id) => ({
    id,
    kitId: 1,
    catNum: String(100 + id),
    desc: '',
    lotCode: '',
    listPrice: 1,
    currencyCode: 'USD',
    statusCode: 1,
    rfid: '',
  }));
  await KitItems.saveMultiple(1007, items);
  const kit = {
    userId: 1007,
    caseId,
    id: 1,
    name: 'Kit',
    locationId: 1,
    statusId: 1,
    caseKitInstanceStatusId: 1,
  };
  const first = await getKitItems(kit);
  const second = await assignedKitsDetailNextPage(first);
  expect([first.items.length, second.items.map(({ catNum }) => catNum)]).toEqual([50, ['150']]);
  // At the end the same page comes back instead of an empty one.
  expect(await assignedKitsDetailNextPage(second)).toEqual(second);
  expect(await assignedKitsDetailPreviousPage(second)).toEqual(first);
});

const shipment: Tracking = {
  caseId,
  shipmentId: 1,
  name: 'Ground',
  kitsShipped: '',
  shipmentStatus: 'Shipped',
  statusKey: undefined,
  trackingURL: 'https://carrier.example/?a=1 number=',
  trackingNumber: 'X1',
  country: null,
};

// The space in the stored address becomes &, the tracking number follows, and the country comes
// last if there is one. A cancelled shipment, an empty number, no address or a file address gives
// no link.
test.each([
  [{}, 'https://carrier.example/?a=1&number=X1&'],
  [{ country: 'US' }, 'https://carrier.example/?a=1&number=X1&US'],
  [{ shipmentStatus: 'Canceled' }, undefined],
  [{ trackingNumber: '' }, undefined],
  [{ trackingURL: null }, undefined],
  [{ trackingURL: 'file:///etc/' }, undefined],
])('returns the tracking link of a shipment with %j: %s', (values, link) => {
  expect(trackingLink({ ...shipment, ...values })).toBe(link);
});

test('zooms a picture around the point between the fingers, and does not let it leave the screen', () => {
  const [picture, stage] = [
    { width: 400, height: 200 },
    { width: 200, height: 200 },
  ];
  // The point under the fingers stays in place: at twice the size, a point 50 to the right of the
  // middle would move to 100, so the middle moves 50 to the left.
  const zoomed = zoomBy(wholePicture, 2, { x: 50, y: 0 });
  expect(zoomed).toMatchObject({ zoom: 2, middle: { x: -50, y: 0 } });
  // The picture of 400 by 200 is first fitted to the stage as 200 by 100, and zoom 2 makes it 400
  // by 200. It is 200 wider than the stage, so its middle may move by 100 at most, and -900
  // becomes -100. The height fits exactly, so 30 becomes 0.
  expect(keepOnStage({ ...zoomed, middle: { x: -900, y: 30 } }, picture, stage).middle).toEqual({
    x: -100,
    y: 0,
  });
  // In a picture that is mirrored from left to right, a turn is counted in the opposite direction.
  expect(turnBy({ ...wholePicture, across: -1 }, 1).turns).toBe(-1);
});
