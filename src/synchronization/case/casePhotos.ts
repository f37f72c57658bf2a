/**
 * Downloads, adds and deletes the photos of a case, which are stored on the server. The device stores the photos of
 * only one case at a time, and the number of photos of all other cases.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import type { Id } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import type { Reply } from '../../core/requests.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { casePhotoData } from '../../database/case/casePhotoData.ts';
import { type CasePhoto, casePhotoList } from '../../database/case/casePhotoList.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { requestData } from '../download.ts';
import { requireSession } from '../endedSession.ts';
import { methods } from '../methods.ts';
import { Silence } from '../silence.ts';

/** Returns undefined if the server's reply is empty. */
export async function requestPhotoList(
  session: Session,
  caseId: Id,
): Promise<readonly CasePhoto[] | undefined> {
  const { customer, sessionId } = session;
  const reply = await methods.getCasePhotoList({ customer, sessionId, caseId });
  if (reply.status === STATUS_CODE.WARNING) return undefined;
  const { photoList } = (reply.data ?? {}) as { readonly photoList?: readonly CasePhoto[] };
  if (reply.status === STATUS_CODE.OK && photoList) return photoList;
  await requireSession(session, reply);
  throw new Error('getCasePhotoList has failed.', Silence.of(reply));
}

let lists = 0;

/**
 * Downloads and stores the list of a case's photos. Returns undefined if the reply is empty, or if another list was
 * requested meanwhile.
 */
export async function casePhotoListByCaseId(
  session: Session,
  caseId: Id,
): Promise<readonly CasePhoto[] | undefined> {
  const list = ++lists;
  const photos = await requestPhotoList(session, caseId);
  if (!photos || list !== lists) return undefined;
  requireOpen(session.customer);
  await executeTransaction('customer', [
    ...casePhotoList.steps.replaceAll(session.userId, caseId, photos),
    ...caseHeaders.steps.updateImageCount(session.userId, caseId, photos.length),
  ]);
  return photos;
}

export async function downloadPhoto(
  { customer, userId, sessionId }: Session,
  photoId: number,
): Promise<string> {
  const { photoData } = await requestData<{ readonly photoData: string }>('getCasePhotoData', {
    customer,
    sessionId,
    photoId,
    offset: 0,
    byteCount: await casePhotoList.selectImageSize(userId, photoId),
  });
  if (!photoData) throw new Error(`Photo ${photoId} has come without a picture.`);
  requireOpen(customer);
  await casePhotoData.save(userId, photoId, photoData);
  return photoData;
}

/**
 * Returns the error for a photo that the server has not added or deleted. The error has a message for the user only if
 * the server has sent a reason.
 */
async function refusal(session: Session, number: number, reply: Reply): Promise<Error> {
  await requireSession(session, reply);
  const { faultstring } = (reply.data ?? {}) as { readonly faultstring?: string };
  if (faultstring) return new NumberedError(number, `${message('msgUpdatePhoto')}: ${faultstring}`);
  return new Error('The server has not changed the photos.', Silence.of(reply));
}

/**
 * Stores the number of photos. The callers only log a failure, because the next download of the list corrects the
 * number.
 */
const storeCount = async ({ customer, userId }: Session, caseId: Id, count: number) => {
  requireOpen(customer);
  await caseHeaders.updateImageCount(userId, caseId, count);
};

/** `picture`: a JPEG image in base64. */
export async function updatePhoto(
  session: Session,
  caseId: Id,
  categoryId: number,
  picture: string,
): Promise<void> {
  const data = encodeURIComponent(picture);
  const { customer, sessionId } = session;
  const reply = await methods.updatePhoto({
    customer,
    sessionID: sessionId,
    caseID: caseId,
    categoryID: categoryId,
    // The server expects the length of the data plus one as the id of a new photo.
    photoID: data.length + 1,
    status: 3,
    data,
  });
  if (reply.status !== STATUS_CODE.OK) throw await refusal(session, 2037, reply);
  await storeCount(session, caseId, (reply.data as { photoCount: number }).photoCount).catch(log);
}

export async function deletePhoto(session: Session, caseId: Id, photoId: Id): Promise<void> {
  const { customer, sessionId } = session;
  const reply = await methods.postDeletePhoto({
    customer,
    sessionID: sessionId,
    caseID: caseId,
    photoID: photoId,
  });
  if (reply.status !== STATUS_CODE.OK) throw await refusal(session, 2071, reply);
  await storeCount(session, caseId, Number.parseInt(String(reply.data), 10)).catch(log);
}
