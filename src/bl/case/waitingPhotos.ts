/**
 * Photos that were taken on this device, but are not in the server's list yet. Each sync sends them. A photo stays on
 * the device until the server's list contains it, or until the user deletes it.
 */
import { failingWith } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { casePhotoData } from '../../database/case/casePhotoData.ts';
import { type CasePhoto, casePhotoList } from '../../database/case/casePhotoList.ts';
import { waitingPhotos as table } from '../../database/case/waitingPhotos.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import {
  currentSession,
  isSameUser,
  type Session,
  type User,
} from '../../database/session/currentSession.ts';
import { whileAwake } from '../../platform/keepAwake.ts';
import { compressUntilSizeAndResolutionLimit, jpegUrl, thumbnail } from '../../platform/pictures.ts';
import {
  deletePhoto as deleteOnServer,
  requestPhotoList,
  updatePhoto as sendToServer,
} from '../../synchronization/case/casePhotos.ts';
import { DeletedCase, requestCase } from '../../synchronization/case/requestCase.ts';
import { EndedSession } from '../../synchronization/endedSession.ts';
import { Silence } from '../../synchronization/silence.ts';
import { askAboutDeletedCase } from './deletedCases.ts';
import type { OpenCase } from './openCase.ts';

/** The largest number of base64 characters for a picture. */
const sizeLimit = 3 * 1024 * 1024;
const largest = { width: 3840, height: 2160 };

/** The width of a thumbnail in pixels. It is twice the width on the page, because phones have fine screens. */
export const thumbnailLength = 200;

export interface WaitingPhoto {
  readonly customer: string;
  readonly userId: OpenCase['userId'];
  readonly caseId: number;
  /** The id of the photo's row. Undefined if the device had no room to store the photo. */
  readonly rowId: number | undefined;
  /** Returns a JPEG in base64. */
  readonly readPicture: () => Promise<string>;
  readonly thumbnail: string;
  /** The size of the picture in bytes. */
  readonly size: number;
  /** The ids of photos on the server that are certainly not this photo. Undefined if this photo was never sent. */
  others: Set<number> | undefined;
  /** True if the server has confirmed that it has the photo. */
  isSent: boolean;
  /** The server's id of the photo. Undefined until the server's list contains the photo. */
  id: number | undefined;
  /** True if the user has deleted the photo. The photo may already have been sent. */
  isDropped: boolean;
}

let waiting: readonly WaitingPhoto[] = [];

const isOfPresentUser = (photo: WaitingPhoto): boolean => isSameUser(currentSession.select(), photo);

const ofCase = (user: User, caseId: number) =>
  waiting.filter((photo) => isSameUser(user, photo) && photo.caseId === caseId);

export const waitingPhotos = ({ userId, id }: OpenCase): readonly WaitingPhoto[] =>
  ofCase({ customer: currentSession.select().customer, userId }, id).filter(({ isDropped }) => !isDropped);

/** Throws if the database of another customer is open now. */
async function changeRows(
  photos: readonly WaitingPhoto[],
  change: (rowId: number, photo: WaitingPhoto) => Promise<void>,
): Promise<void> {
  for (const photo of photos) {
    if (photo.rowId === undefined) continue;
    requireOpen(photo.customer);
    await change(photo.rowId, photo);
  }
}

/**
 * Stores the state of the photos. Call this before a photo is sent. Otherwise the photo is sent again after the next
 * start of the app.
 */
const note = (...photos: readonly WaitingPhoto[]): Promise<void> =>
  changeRows(photos, (id, { others, isSent, isDropped }) =>
    table.update({
      id,
      others: others ? JSON.stringify([...others]) : null,
      isSent: Number(isSent),
      isDropped: Number(isDropped),
    }),
  );

function endWaiting(...ended: readonly WaitingPhoto[]): void {
  waiting = waiting.filter((photo) => !ended.includes(photo));
  changeRows(ended, (id) => table.remove(id)).catch(log);
}

/** Removes the sent photos when the user leaves the page, because the next list from the server contains them. */
export function endSent(): void {
  endWaiting(...waiting.filter(({ isSent, isDropped }) => isSent && !isDropped));
}

/** Also forgets photos whose rows were deleted by a reset. */
export async function loadWaitingPhotos(session: Session): Promise<void> {
  const { customer, userId } = session;
  const rows = await table.select(userId);
  const isOwn = (photo: WaitingPhoto) => isSameUser(session, photo);
  const isStored = ({ rowId }: WaitingPhoto) => rowId === undefined || rows.some(({ id }) => id === rowId);
  waiting = waiting.filter((photo) => !isOwn(photo) || isStored(photo));
  const known = new Set(waiting.filter(isOwn).map(({ rowId }) => rowId));
  const loaded = rows
    .filter(({ id }) => !known.has(id))
    .map(
      ({ id, others, isSent, isDropped, ...row }): WaitingPhoto => ({
        ...row,
        customer,
        userId,
        rowId: id,
        readPicture: () => table.selectPicture(id),
        others: others === null ? undefined : new Set(JSON.parse(others) as number[]),
        isSent: isSent === 1,
        id: undefined,
        isDropped: isDropped === 1,
      }),
    );
  waiting = [...waiting, ...loaded];
}

/**
 * Finds the photos of this device in the server's list, because the answer to an upload may have been lost. Each entry
 * in the list counts for one photo, so that a picture that was added twice is also sent twice.
 */
function findArrived(session: Session, caseId: number, listed: readonly CasePhoto[]): void {
  const sent = ofCase(session, caseId).filter(({ others }) => others);
  for (const photo of sent.sort((one, other) => Number(other.isSent) - Number(one.isSent))) {
    if (photo.id !== undefined) continue;
    photo.id = listed.find(
      ({ photoID, imageSize }) => imageSize === photo.size && !photo.others?.has(photoID),
    )?.photoID;
    if (photo.id !== undefined) for (const { others } of sent) others?.add(photo.id);
  }
  note(...sent).catch(log);
}

/**
 * Deletes the waiting photos that the server's new list contains. Keeps their image data, so that the app need not
 * download these photos.
 */
export async function endArrived(
  session: Session,
  caseId: number,
  listed: readonly CasePhoto[],
): Promise<void> {
  findArrived(session, caseId, listed);
  for (const photo of ofCase(session, caseId)) {
    if (photo.id !== undefined) await casePhotoData.save(session.userId, photo.id, await photo.readPicture());
    if (photo.id !== undefined || (photo.isSent && !photo.isDropped)) endWaiting(photo);
  }
}

/** Returns why the photo was not sent, and what the user has to know about it. */
function reasonFor(cause: unknown, { rowId }: WaitingPhoto): string {
  const reason =
    cause instanceof NumberedError
      ? `${cause.text}\n\n${cause.number}`
      : message(Silence.isBehind(cause) ? 'msgPhotoWithoutConnection' : 'msgPhotoUnexpectedError');
  return rowId === undefined ? `${reason}\n\n${message('msgPhotoNotStored')}` : reason;
}

async function send(session: Session, photo: WaitingPhoto): Promise<void> {
  const { caseId } = photo;
  try {
    const picture = await photo.readPicture();
    const listed = (await requestPhotoList(session, caseId)) ?? [];
    if (photo.others) findArrived(session, caseId, listed);
    else photo.others = new Set(listed.map(({ photoID }) => photoID));
    await note(photo);
    if (photo.id === undefined) {
      await sendToServer(session, caseId, casePhotoList.categories.PRE_OP, picture);
    }
    photo.isSent = true;
    await note(photo).catch(log);
  } catch (cause) {
    if (cause instanceof EndedSession) throw cause;
    throw new NumberedError(1006, `${message('msgErrorPhotoFailure')} ${reasonFor(cause, photo)}`, { cause });
  }
}

/**
 * Deletes a photo on the server, if the server has received it. If the server cannot be reached, the page shows the
 * photo again.
 */
async function takeBack(session: Session, photo: WaitingPhoto): Promise<void> {
  const { caseId, others } = photo;
  try {
    await failingWith([2071, 'msgPhotoNotDeleted'], async () => {
      if (others) findArrived(session, caseId, (await requestPhotoList(session, caseId)) ?? []);
      if (photo.id !== undefined) await deleteOnServer(session, caseId, photo.id);
    });
  } catch (error) {
    photo.isDropped = false;
    note(photo).catch(log);
    throw error;
  }
  endWaiting(photo);
}

async function settle(photo: WaitingPhoto): Promise<void> {
  const session = currentSession.select();
  try {
    if (!photo.isDropped) await send(session, photo);
  } catch (error) {
    if (!photo.isDropped) throw error;
  }
  if (photo.isDropped) await takeBack(session, photo);
}

const running = new Map<WaitingPhoto, Promise<void>>();

/**
 * Sends the photo, or deletes it. If this is already running, waits for the result. Returns true if the user should see
 * a success message. After a sign-in by another user, returns false, and errors are only logged.
 */
export async function updatePhoto(photo: WaitingPhoto): Promise<boolean> {
  const run = running.get(photo) ?? whileAwake(() => settle(photo)).finally(() => running.delete(photo));
  running.set(photo, run);
  try {
    await run;
    return !photo.isDropped && isOfPresentUser(photo);
  } catch (error) {
    if (isOfPresentUser(photo)) throw error;
    log(error);
    return false;
  }
}

/** Hides the photo at once. Resolves when the photo is also deleted on the server. */
export async function dropPhoto(photo: WaitingPhoto): Promise<void> {
  photo.isDropped = true;
  note(photo).catch(log);
  await updatePhoto(photo);
}

/**
 * Compresses and stores a picture, so that it can be sent. Returns undefined if the file is not a picture, or if
 * somebody else has signed in. In the second case, the photo is kept for its own user.
 */
export async function preparePhoto(openCase: OpenCase, file: Blob): Promise<WaitingPhoto | undefined> {
  const { userId, id: caseId } = openCase;
  const { customer } = currentSession.select();
  const url = URL.createObjectURL(file);
  const picture = await compressUntilSizeAndResolutionLimit(url, sizeLimit, largest, 1).finally(() =>
    URL.revokeObjectURL(url),
  );
  if (picture === undefined) return undefined;
  const row = {
    caseId,
    thumbnail: await thumbnail(jpegUrl(picture), thumbnailLength),
    size: atob(picture).length,
  };
  requireOpen(customer);
  const rowId = await table.add(userId, row, picture).catch(log);
  const photo: WaitingPhoto = {
    ...row,
    customer,
    userId,
    rowId: rowId ?? undefined,
    readPicture: rowId ? () => table.selectPicture(rowId) : async () => picture,
    others: undefined,
    isSent: false,
    id: undefined,
    isDropped: false,
  };
  waiting = [...waiting, photo];
  return isOfPresentUser(photo) ? photo : undefined;
}

/**
 * Sends the photos one after another. If one photo fails, the next ones are still sent, unless the server cannot be
 * reached.
 */
export async function sendWaitingPhotos(session: Session): Promise<void> {
  await loadWaitingPhotos(session);
  const isToSend = (photo: WaitingPhoto) => isSameUser(session, photo) && (photo.isDropped || !photo.isSent);
  for (const photo of waiting.filter(isToSend)) {
    currentSession.require(session.sessionId);
    try {
      await updatePhoto(photo);
    } catch (error) {
      if (error instanceof EndedSession) return;
      log(error);
      const reason = await requestCase(session, photo.caseId).catch((failure: unknown) => failure);
      // A weak connection may fail for a large photo, but be good enough for the next photo.
      if (Silence.isBehind(reason)) return;
      if (reason instanceof DeletedCase) await askAboutDeletedCase(session, photo.caseId);
    }
  }
}
