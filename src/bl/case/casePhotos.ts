/**
 * The photos of a case: fetched, sent, deleted. One that could not be sent waits in memory, for its user and its case,
 * until it is sent or given up.
 */
import { failingWith } from '../../core/failures.ts';
import { isSameId } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { casePhotoData } from '../../database/case/casePhotoData.ts';
import { casePhotoList } from '../../database/case/casePhotoList.ts';
import { executeTransaction } from '../../database/commands.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { whileAwake } from '../../platform/keepAwake.ts';
import { compressUntilSizeAndResolutionLimit, jpegUrl, thumbnail } from '../../platform/pictures.ts';
import {
  casePhotoDataOfList,
  casePhotoListByCaseId,
  deletePhoto as deleteOnServer,
  requestPhotoList,
  updatePhoto as sendToServer,
} from '../../synchronization/case/casePhotos.ts';
import { requestData } from '../../synchronization/download.ts';
import type { OpenCase } from './openCase.ts';

/** As long as the text may be that holds the picture. */
const sizeLimit = 3 * 1024 * 1024;
const largest = { width: 3840, height: 2160 };

/** Twice as fine as the page shows it, for the screens of phones. */
const thumbnailLength = 200;

export async function imagingFromTheServer({ id }: OpenCase): Promise<void> {
  const session = currentSession.select();
  await whileAwake(async () => {
    await casePhotoListByCaseId(session, id);
    await casePhotoDataOfList(session);
  });
}

/** The ids of the photos that can be shown. */
export const getPhotoListAll = ({ userId, id }: OpenCase): Promise<number[]> =>
  casePhotoList.selectDataAllCat(userId, id);

/** Empty for a picture that cannot be read. */
export async function readThumbnail({ userId }: OpenCase, photoId: number): Promise<string> {
  const picture = await casePhotoData.select(userId, photoId);
  return picture ? thumbnail(jpegUrl(picture), thumbnailLength).catch(() => '') : '';
}

/** What was deleted on the server goes from the device; until then it can come back. */
export async function deletePhoto({ userId, id }: OpenCase, photoId: number): Promise<void> {
  await deleteOnServer(currentSession.select(), id, photoId);
  await executeTransaction('customer', [
    ...casePhotoList.steps.deleteByImgId(userId, photoId),
    ...casePhotoList.steps.deleteDataByImgId(userId, photoId),
  ]);
}

export interface WaitingPhoto {
  readonly customer: string;
  readonly userId: OpenCase['userId'];
  readonly caseId: number;
  /** A JPEG in base64. */
  readonly picture: string;
  readonly thumbnail: string;
  /** The photos that the server had before. */
  readonly earlier: ReadonlySet<number>;
  /** The server may have it, although it has not said so. */
  wasSent: boolean;
  /** The user has deleted it, perhaps while it was on its way. */
  isDropped: boolean;
}

let waiting: readonly WaitingPhoto[] = [];

function isOfPresentUser({ customer, userId }: WaitingPhoto): boolean {
  const present = currentSession.select();
  return present.customer === customer && isSameId(present.userId, userId);
}

export function waitingPhotos({ userId, id }: OpenCase): readonly WaitingPhoto[] {
  const { customer } = currentSession.select();
  return waiting.filter(
    (photo) => photo.customer === customer && isSameId(photo.userId, userId) && photo.caseId === id,
  );
}

function endWaiting(photo: WaitingPhoto): void {
  waiting = waiting.filter((other) => other !== photo);
}

/** A lost answer says nothing about the photo itself. */
async function findArrived(
  session: Session,
  { caseId, picture, earlier }: WaitingPhoto,
): Promise<number | undefined> {
  const photos = await requestPhotoList(session, caseId);
  const size = atob(picture).length;
  return photos?.find(({ photoID, imageSize }) => !earlier.has(photoID) && imageSize === size)?.photoID;
}

async function send(session: Session, photo: WaitingPhoto): Promise<void> {
  const { caseId, picture, wasSent } = photo;
  photo.wasSent = true;
  try {
    if (!wasSent || (await findArrived(session, photo)) === undefined)
      await sendToServer(session, caseId, casePhotoList.categories.PRE_OP, picture);
  } catch (cause) {
    const reason = cause instanceof NumberedError ? `${cause.text}\n\n${cause.number}` : '';
    throw new NumberedError(1006, `${message('msgErrorPhotoFailure')} ${reason}`, { cause });
  }
}

/** The server may have a photo that was on its way when it was deleted. As long as it cannot be asked, the photo waits. */
async function takeBack(session: Session, photo: WaitingPhoto): Promise<void> {
  if (!photo.wasSent) return;
  try {
    await failingWith([2071, 'msgUpdatePhoto'], async () => {
      const photoId = await findArrived(session, photo);
      if (photoId !== undefined) await deleteOnServer(session, photo.caseId, photoId);
    });
  } catch (error) {
    photo.isDropped = false;
    waiting = [...waiting, photo];
    throw error;
  }
}

async function settle(photo: WaitingPhoto): Promise<void> {
  const session = currentSession.select();
  try {
    if (!photo.isDropped) await send(session, photo);
  } catch (error) {
    if (!photo.isDropped) throw error;
  }
  if (photo.isDropped) await takeBack(session, photo);
  else endWaiting(photo);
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
  endWaiting(photo);
  await updatePhoto(photo);
}

/**
 * Makes a picture ready to be sent, for the case that it was taken for. Gives nothing for a file that holds none, of
 * which the user has been told, nor once somebody else has signed in: the photo then waits for its own user.
 */
export async function preparePhoto(openCase: OpenCase, file: Blob): Promise<WaitingPhoto | undefined> {
  const { userId, id: caseId } = openCase;
  const { customer } = currentSession.select();
  const listed = await casePhotoList.selectIdAndImageSize(userId);
  const url = URL.createObjectURL(file);
  const picture = await compressUntilSizeAndResolutionLimit(url, sizeLimit, largest, 1).finally(() =>
    URL.revokeObjectURL(url),
  );
  if (picture === undefined) return undefined;
  const photo: WaitingPhoto = {
    customer,
    userId,
    caseId,
    picture,
    thumbnail: await thumbnail(jpegUrl(picture), thumbnailLength),
    earlier: new Set(listed.map(({ photoID }) => photoID)),
    wasSent: false,
    isDropped: false,
  };
  waiting = [...waiting, photo];
  return isOfPresentUser(photo) ? photo : undefined;
}

/** A JPEG in base64, as large as the server has it. */
export async function getImgBase64(photoId: number): Promise<string> {
  const { customer, sessionId } = currentSession.select();
  return failingWith([2019, 'msgLargeImgUnableToMake'], () =>
    requestData<string>('getCaseImgLarge', { customer, sessionId, imgId: photoId }),
  );
}
