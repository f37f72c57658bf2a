/** Reads and deletes the photos that the server has for a case. */
import { failingWith } from '../../core/failures.ts';
import { casePhotoData } from '../../database/case/casePhotoData.ts';
import { casePhotoList } from '../../database/case/casePhotoList.ts';
import { executeTransaction } from '../../database/commands.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { whileAwake } from '../../platform/keepAwake.ts';
import { jpegUrl, thumbnail } from '../../platform/pictures.ts';
import {
  casePhotoListByCaseId,
  deletePhoto as deleteOnServer,
  downloadPhoto,
} from '../../synchronization/case/casePhotos.ts';
import { requestData } from '../../synchronization/download.ts';
import type { OpenCase } from './openCase.ts';
import { endArrived, thumbnailLength } from './waitingPhotos.ts';

const loadFailure = [1021, 'msgProblemInLoadingCaseData'] as const;

/** Updates the list of the case's photos. `readThumbnail` downloads the image files. */
export async function imagingFromTheServer({ id }: OpenCase): Promise<void> {
  const session = currentSession.select();
  await failingWith(loadFailure, () =>
    whileAwake(async () => {
      const photos = await casePhotoListByCaseId(session, id);
      if (photos) await endArrived(session, id, photos);
    }),
  );
}

/** Returns the ids of the photos for which the server has an image file. */
export const getPhotoListAll = ({ userId, id }: OpenCase): Promise<number[]> =>
  casePhotoList.selectDataAllCat(userId, id);

const onTheirWay = new Map<string, Promise<string>>();

/** Simultaneous calls for the same photo share one download. */
async function readPicture(session: Session, photoId: number): Promise<string> {
  const stored = await casePhotoData.select(session.userId, photoId);
  if (stored) return stored;
  const key = `${session.customer} ${photoId}`;
  const picture =
    onTheirWay.get(key) ??
    whileAwake(() => downloadPhoto(session, photoId)).finally(() => onTheirWay.delete(key));
  onTheirWay.set(key, picture);
  return picture;
}

/** Returns an empty text if the browser cannot read the image file. Rejects if the file cannot be downloaded. */
export async function readThumbnail(photoId: number): Promise<string> {
  const picture = await failingWith(loadFailure, () => readPicture(currentSession.select(), photoId));
  return thumbnail(jpegUrl(picture), thumbnailLength).catch(() => '');
}

/** If the server cannot delete the photo, the photo also stays on the device. */
export async function deletePhoto({ userId, id }: OpenCase, photoId: number): Promise<void> {
  await failingWith([2071, 'msgPhotoNotDeleted'], () => deleteOnServer(currentSession.select(), id, photoId));
  await executeTransaction('customer', [
    ...casePhotoList.steps.deleteByImgId(userId, photoId),
    ...casePhotoList.steps.deleteDataByImgId(userId, photoId),
  ]);
}

/** Returns the photo in its full size, as a JPEG in base64. */
export async function getImgBase64(photoId: number): Promise<string> {
  const { customer, sessionId } = currentSession.select();
  return failingWith([2019, 'msgLargeImgUnableToMake'], () =>
    requestData<string>('getCaseImgLarge', { customer, sessionId, imgId: photoId }),
  );
}
