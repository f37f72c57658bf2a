/**
 * The photos that were taken here and are not among the server's yet. Each waits on the device, for its user and its case,
 * until the server's list names it or the user gives it up. Every sync sends those that are not there.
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

/** As long as the text may be that holds the picture. */
const sizeLimit = 3 * 1024 * 1024;
const largest = { width: 3840, height: 2160 };

/** Twice as fine as the page shows it, for the screens of phones. */
export const thumbnailLength = 200;

export interface WaitingPhoto {
  readonly customer: string;
  readonly userId: OpenCase['userId'];
  readonly caseId: number;
  /** Of its row; nothing on a device that has no room for it. */
  readonly rowId: number | undefined;
  /** A JPEG in base64. */
  readonly readPicture: () => Promise<string>;
  readonly thumbnail: string;
  /** In bytes. */
  readonly size: number;
  /** The server's photos that are not this one; nothing as long as it was never sent. */
  others: Set<number> | undefined;
  /** The server has said that it has the photo. */
  isSent: boolean;
  /** The server's, once its list has named the photo. */
  id: number | undefined;
  /** The user has deleted it, perhaps while it was on its way. */
  isDropped: boolean;
}

let waiting: readonly WaitingPhoto[] = [];

const isOfPresentUser = (photo: WaitingPhoto): boolean => isSameUser(currentSession.select(), photo);

const ofCase = (user: User, caseId: number) =>
  waiting.filter((photo) => isSameUser(user, photo) && photo.caseId === caseId);

export const waitingPhotos = ({ userId, id }: OpenCase): readonly WaitingPhoto[] =>
  ofCase({ customer: currentSession.select().customer, userId }, id).filter(({ isDropped }) => !isDropped);

/** The database of another customer may be open by now. */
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

/** Before anything is sent, or another start of the app would send it again. */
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

/** Nobody looks at the case any more, and its next list names them. */
export function endSent(): void {
  endWaiting(...waiting.filter(({ isSent, isDropped }) => isSent && !isDropped));
}

/** Those that have waited on the device since the app was last open, and no others: a reset takes them all. */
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
 * Finds out which photos of the device the server has: a lost answer says nothing about the photo itself. Each of the
 * server's is one of them, so that a picture that was chosen twice is not taken for the other.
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

/** With a new list, the photos that the server has stand in it, and their pictures need not come back from there. */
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

/** The server may have a photo that was on its way when it was deleted. As long as it cannot be asked, the photo waits. */
async function takeBack(session: Session, photo: WaitingPhoto): Promise<void> {
  const { caseId, others } = photo;
  try {
    await failingWith([2071, 'msgUpdatePhoto'], async () => {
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
 * Whoever asks again while the photo is on its way waits for the same try. Gives whether the user is to hear of its
 * success: he may have deleted it by then, and somebody else who has signed in hears of no failure either.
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

/** The user sees it no more. Resolves once it is not on the server either. */
export async function dropPhoto(photo: WaitingPhoto): Promise<void> {
  photo.isDropped = true;
  note(photo).catch(log);
  await updatePhoto(photo);
}

/**
 * Makes a picture ready to be sent, for the case that it was taken for. Gives nothing for a file that holds none, of
 * which the user has been told, nor once somebody else has signed in: the photo then waits for its own user.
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

/** One after the other. What is wrong with one says nothing of the next, but a silent server takes none. */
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
      // A weak connection can break during a large photo, and still be good enough for the next one.
      if (Silence.isBehind(reason)) return;
      if (reason instanceof DeletedCase) await askAboutDeletedCase(session, photo.caseId);
    }
  }
}
