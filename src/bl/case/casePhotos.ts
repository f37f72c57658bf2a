/** The photos that the server has of a case: fetched, shown, deleted. */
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

/** Brings the list up to date. The pictures themselves come with `readThumbnail`. */
export async function imagingFromTheServer({ id }: OpenCase): Promise<void> {
  const session = currentSession.select();
  await failingWith(loadFailure, () =>
    whileAwake(async () => {
      const photos = await casePhotoListByCaseId(session, id);
      if (photos) await endArrived(session, id, photos);
    }),
  );
}

/** The ids of the photos that have a picture. */
export const getPhotoListAll = ({ userId, id }: OpenCase): Promise<number[]> =>
  casePhotoList.selectDataAllCat(userId, id);

const onTheirWay = new Map<string, Promise<string>>();

/** From the device; what it lacks is fetched once, however many wait for it. */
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

/** Empty for a picture that the browser cannot read. Rejects for one that does not come. */
export async function readThumbnail(photoId: number): Promise<string> {
  const picture = await failingWith(loadFailure, () => readPicture(currentSession.select(), photoId));
  return thumbnail(jpegUrl(picture), thumbnailLength).catch(() => '');
}

/** What was deleted on the server goes from the device; until then it can come back. */
export async function deletePhoto({ userId, id }: OpenCase, photoId: number): Promise<void> {
  await failingWith([2071, 'msgUpdatePhoto'], () => deleteOnServer(currentSession.select(), id, photoId));
  await executeTransaction('customer', [
    ...casePhotoList.steps.deleteByImgId(userId, photoId),
    ...casePhotoList.steps.deleteDataByImgId(userId, photoId),
  ]);
}

/** A JPEG in base64, as large as the server has it. */
export async function getImgBase64(photoId: number): Promise<string> {
  const { customer, sessionId } = currentSession.select();
  return failingWith([2019, 'msgLargeImgUnableToMake'], () =>
    requestData<string>('getCaseImgLarge', { customer, sessionId, imgId: photoId }),
  );
}
