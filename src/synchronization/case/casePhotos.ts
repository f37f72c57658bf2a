/**
 * The photos of a case are the server's. The device holds those of one case at a time, whose list is fetched anew
 * whenever they are shown; of all other cases it knows their number.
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

/** Nothing when the server has sent an empty reply. */
export async function requestPhotoList(
  { customer, sessionId }: Session,
  caseId: Id,
): Promise<readonly CasePhoto[] | undefined> {
  const { status, data } = await methods.getCasePhotoList({ customer, sessionId, caseId });
  if (status === STATUS_CODE.WARNING) return undefined;
  const { photoList } = (data ?? {}) as { readonly photoList?: readonly CasePhoto[] };
  if (status !== STATUS_CODE.OK || !photoList) throw new Error('getCasePhotoList has failed.');
  return photoList;
}

let lists = 0;

/**
 * Gives the list once it is stored. The one that was asked for last counts: an earlier one may be that of a case that
 * the user has left, and gives nothing.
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

/** Stores the picture of a listed photo, and gives it. */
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

/** What the server says of a photo that it has not taken, or not deleted. */
async function refusal(session: Session, number: number, reply: Reply): Promise<NumberedError> {
  await requireSession(session, reply);
  const { faultstring = '' } = (reply.data ?? {}) as { readonly faultstring?: string };
  return new NumberedError(number, `${message('msgUpdatePhoto')}: ${faultstring}`);
}

/** The server has done its part; the number of photos comes again with the next list. */
const storeCount = async ({ customer, userId }: Session, caseId: Id, count: number) => {
  requireOpen(customer);
  await caseHeaders.updateImageCount(userId, caseId, count);
};

/** Takes a JPEG in base64. */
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
    // In the place of the photo's id, which only the server can give, stands the length.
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
