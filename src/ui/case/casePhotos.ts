/** Shows, adds and deletes the photos of a case, which are stored on the server. */
import { nameCase } from '../../bl/case/nameCase.ts';
import { withNews } from '../notices.ts';
import './photos.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  deletePhoto,
  getImgBase64,
  getPhotoListAll,
  imagingFromTheServer,
  readThumbnail,
} from '../../bl/case/casePhotos.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { requireServerCase } from '../../bl/case/serverCase.ts';
import {
  dropPhoto,
  endSent,
  preparePhoto,
  updatePhoto,
  type WaitingPhoto,
  waitingPhotos,
} from '../../bl/case/waitingPhotos.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { cover, underOverlay } from '../../core/background.ts';
import { confirmDestruction, tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { hasCamera, pickPicture } from '../../platform/photoSource.ts';
import { jpegUrl } from '../../platform/pictures.ts';
import { type CasePage, casePage } from './casePage.ts';
import { showViewerFull } from './photoViewer.ts';

interface Thumbnail {
  readonly id: number;
  /** Undefined until the thumbnail was created. Empty if the picture cannot be read. */
  readonly url: string | undefined;
}

/**
 * Covers only the photos in the downloaded list. Photos that wait on the device are not copied
 * into this record, but are read through `waitingPhotos` at each drawing.
 */
interface CasePhotos {
  readonly photos: readonly Thumbnail[];
  readonly isLoading: boolean;
  /** True if the list of photos was downloaded. */
  readonly isKnown: boolean;
  /** True while the user chooses between the camera and the library. */
  readonly isAdding: boolean;
}

/**
 * Callers ask this again after waiting, because the user may have left or opened another case by
 * then. Both tests are needed, since one page object serves all cases.
 */
const isShown = (openCase: OpenCase) =>
  pageFramework.currentPage === casePhotosPage.id && casePhotosPage.record.openCase === openCase;

/**
 * The case whose thumbnail loop is running. It keeps two loops from reading the same pictures when
 * the list is loaded twice in a row.
 */
let drawing: OpenCase | undefined;

/** Creates one thumbnail after another, because all full pictures together need too much memory and bandwidth. */
async function drawThumbnails(openCase: OpenCase): Promise<void> {
  // The running loop also handles photos that were added later.
  if (drawing === openCase) return;
  drawing = openCase;
  // Reads the record anew for each step, so photos that arrive during the loop are found. A failed
  // photo gets an empty url, which is not undefined, so the loop moves on: if 7 fails, the next
  // one is 8, not 7 again.
  const next = () => casePhotosPage.record.photos.find(({ url }) => url === undefined);
  // Failures are collected, so that one unreadable picture does not stop the others. Only the
  // first error is thrown, after the loop.
  const errors: unknown[] = [];
  for (let photo = next(); photo && isShown(openCase); photo = next()) {
    const { id } = photo;
    const url = await readThumbnail(id).catch((error: unknown) => {
      errors.push(error);
      return '';
    });
    if (!isShown(openCase)) break;
    // The list may have been replaced while the thumbnail was read, so take the current one. An
    // older copy would bring back deleted photos and lose new ones.
    const { photos } = casePhotosPage.record;
    casePhotosPage.change({ photos: photos.map((one) => (one.id === id ? { id, url } : one)) });
  }
  // A loop for another case may have started in the meantime. Clearing its mark would allow a
  // second loop for that case.
  if (drawing === openCase) drawing = undefined;
  if (errors.length > 0 && isShown(openCase)) throw errors[0];
}

/** Shows the photos that are in the list on the device. */
async function loadPhotoList(openCase: OpenCase, values: Partial<CasePhotos> = {}): Promise<void> {
  const ids = await getPhotoListAll(openCase);
  if (!isShown(openCase)) return;
  // Keeps finished thumbnails by id, and turns an empty url back to undefined so that failed ones
  // are tried again. For example, if 7 had failed and 8 was drawn, the list 7, 8, 9 reads only 7
  // and 9.
  const urls = new Map(casePhotosPage.record.photos.map(({ id, url }) => [id, url]));
  casePhotosPage.change({ ...values, photos: ids.map((id) => ({ id, url: urls.get(id) || undefined })) });
  await drawThumbnails(openCase);
}

/**
 * Does nothing if the user has left the page. The device stores only one list of photos, which may now belong to
 * another case.
 */
async function reloadGallery(openCase: OpenCase): Promise<void> {
  if (!isShown(openCase)) return;
  casePhotosPage.change({ isLoading: true });
  // Stays false if the download fails, so the page does not claim that there are no photos when it
  // could not ask the server.
  let isKnown = false;
  try {
    await imagingFromTheServer(openCase);
    isKnown = true;
  } catch (error) {
    // A failure is of no interest once the user has left the page, so it is dropped then.
    if (isShown(openCase)) throw error;
  } finally {
    // Runs after success and failure, so the loading hint goes away and the device's list is shown
    // in both cases. It is not awaited, therefore it needs its own `tryCatch`, and the caller can
    // continue before the thumbnails are drawn.
    void tryCatch(() => loadPhotoList(openCase, { isLoading: false, isKnown }));
  }
}

/** Throws if the app is off line, or if the server does not have the case yet. */
export function openCasePhotos(openCase: OpenCase): void {
  if (!isOnline()) throw new NumberedError(1038, message('msgErrorImagingInOfflineMode'));
  requireServerCase(openCase);
  pageFramework.goToLeft('#caseDetailList_imaging');
}

/** Only logs a failure, because the user sees a message about the photo anyway. */
async function reloadAfterChange(openCase: OpenCase): Promise<void> {
  // Away from the page nothing is reloaded, so `endSent` is called directly, as `leave` does.
  if (isShown(openCase)) await reloadGallery(openCase).catch(log);
  else endSent();
}

/** The success message has the number 1040, or no number if the photo was just taken. */
const sendPhoto = (openCase: OpenCase, photo: WaitingPhoto, isJustTaken: boolean) =>
  withNews(
    () => nameCase(openCase.id),
    async ({ notify }) => {
      // The reload starts whether or not the upload succeeded, and is not awaited, so the message
      // does not wait for the gallery.
      const isToBeTold = await updatePhoto(photo).finally(() => void reloadAfterChange(openCase));
      const text = message('msgPhotoUploadSuccessful');
      if (isToBeTold) void notify(new NumberedError(isJustTaken ? undefined : 1040, text));
    },
  );

/**
 * Closes the sheet before anything can fail or wait. The source also decides the number of the
 * success message later: none for the camera, 1040 for the library.
 */
async function addPhoto(openCase: OpenCase, source: 'camera' | 'library'): Promise<void> {
  casePhotosPage.change({ isAdding: false });
  const isFromCamera = source === 'camera';
  if (isFromCamera && !hasCamera) throw new NumberedError(1042, message('msgCameraNotSupported'));
  const file = await pickPicture(source);
  if (!file) {
    // Without a file, a device with a camera reports 1041, while one without a camera ends
    // silently.
    if (hasCamera) throw new NumberedError(1041, message('msgPhotoUploadFailed'));
    return;
  }
  const photo = await underOverlay(() => preparePhoto(openCase, file));
  if (!photo) return;
  // Show the photo before it is sent, which can take minutes on a weak connection.
  casePhotosPage.draw();
  await sendPhoto(openCase, photo, isFromCamera);
}

/**
 * The empty value matches neither "send" nor "delete", so closing the viewer has no further
 * effect.
 */
const closeButton = () => ({ id: 'btnCloseImg', value: '', text: label('txt_close') });
const deleteButton = () => ({ id: 'btnDeleteImg', value: 'delete', text: label('lbl_delete') });

const isToBeDeleted = () => confirmDestruction(2070, message('msgAreYouSureDeleteImage'));

async function imgDeleteImg(openCase: OpenCase, photoId: number): Promise<void> {
  if (!(await isToBeDeleted())) return;
  const { photos } = casePhotosPage.record;
  // Hides the photo at once instead of waiting for the server. The reload below runs after a
  // failure too, and rebuilds the list from what the device has stored.
  casePhotosPage.change({ photos: photos.filter(({ id }) => id !== photoId) });
  await withNews(
    () => nameCase(openCase.id),
    async ({ notify }) => {
      await deletePhoto(openCase, photoId).finally(() => void reloadAfterChange(openCase));
      await notify(new NumberedError(1040, message('msgPhotoUploadSuccessful')));
    },
  );
}

async function openPhoto(openCase: OpenCase, photoId: number): Promise<void> {
  const uncover = cover();
  // Removes the cover on failure as well, otherwise it would stay over the page.
  const picture = await getImgBase64(photoId).finally(uncover);
  // The picture may arrive after the user has moved on, and must not open over another page or
  // case.
  if (!isShown(openCase)) return;
  const buttons = [closeButton(), deleteButton()];
  const answer = await failingWith([2019, 'msgLargeImgUnableToMake'], () =>
    showViewerFull(jpegUrl(picture), buttons),
  );
  if (answer === 'delete') await imgDeleteImg(openCase, photoId);
}

async function openWaitingPhoto(openCase: OpenCase, photo: WaitingPhoto): Promise<void> {
  // Show no Send button for a photo that was already sent, but is not in the downloaded list yet.
  const { isSent } = photo;
  const sendButton = { id: 'btnSendImg', value: 'send', text: label('btnMultiBarcodeUpload') };
  // `isSent` was read once when the photo was opened, so the buttons here and the message after a
  // deletion agree, even if the upload ends in between.
  const buttons = [closeButton(), ...(isSent ? [] : [sendButton]), deleteButton()];
  const answer = await showViewerFull(jpegUrl(await photo.readPicture()), buttons);
  if (answer === 'send') await sendPhoto(openCase, photo, false);
  // Closing and sending both end here. The confirmation is asked only after "delete".
  if (answer !== 'delete' || !(await isToBeDeleted())) return;
  await withNews(
    () => nameCase(openCase.id),
    async ({ notify }) => {
      const isGone = dropPhoto(photo);
      // Draws before the promise is awaited, so the page is updated without waiting for the
      // deletion to finish.
      casePhotosPage.draw();
      await isGone.finally(() => void reloadAfterChange(openCase));
      // Only the deletion of a photo that had been sent is confirmed with a message.
      if (isSent) await notify(new NumberedError(1040, message('msgPhotoUploadSuccessful')));
    },
  );
}

/**
 * Draws nothing for a missing url as well as for an empty one, so an unreadable picture leaves a
 * button without an image.
 */
const picture = (url: string | undefined, name: string) =>
  url ? html`<img src=${url} alt=${name} />` : nothing;

/**
 * Waiting photos come first, then those of the downloaded list. Buttons of the second group carry
 * the name and id themselves, so their images get an empty alternative text.
 */
function grid(openCase: OpenCase, photos: readonly Thumbnail[]): TemplateResult {
  const name = label('a_imaging');
  return html`<ul id="ulCaseDetailListImaging" class="photos">
    ${waitingPhotos(openCase).map(
      (photo) => html`<li>
        <button type="button" @click=${() => tryCatch(() => openWaitingPhoto(openCase, photo))}>
          ${picture(photo.thumbnail, name)}${photo.isSent ? nothing : html`<span class="notSent">${label('lbl_not_sent_yet')}</span>`}
        </button>
      </li>`,
    )}
    ${photos.map(
      ({ id, url }) => html`<li dataid=${id}>
        <button type="button" aria-label="${name} ${id}" @click=${() => tryCatch(() => openPhoto(openCase, id))}
          >${picture(url, '')}</button>
      </li>`,
    )}
  </ul>`;
}

const sheet = (openCase: OpenCase) => html`<footer class="bottom photoSheet">
  <button id="btnAddImgCamera" class="primary" type="button"
    @click=${() => tryCatch(() => addPhoto(openCase, 'camera'))}>${label('btnAddImgCamera')}</button>
  <button id="btnAddImgLibrary" class="secondary" type="button"
    @click=${() => tryCatch(() => addPhoto(openCase, 'library'))}>${label('btnAddImgLibrary')}</button>
  <button id="btnAddImgCancel" class="secondary" type="button"
    @click=${() => casePhotosPage.change({ isAdding: false })}>${label('btnAddImgCancel')}</button>
</footer>`;

export const casePhotosPage: CasePage<CasePhotos> = casePage<CasePhotos>({
  id: 'caseDetailList_imaging',
  record: { photos: [], isLoading: false, isKnown: false, isAdding: false },
  backId: 'btnCaseDetailListImagingBack',
  action: () => html`<button id="btnAddImg" class="action" type="button"
    @click=${() => casePhotosPage.change({ isAdding: true })}>${label('lbl_add_photo')}</button>`,
  // The hint for an empty gallery needs a successful download and no photo of either kind: 0
  // downloaded and 1 waiting make 1, so it is not shown.
  body: (openCase, { photos, isLoading, isKnown, isAdding }) => html`
    <div class="content">
      <h2 id="a_imaging">${label('a_imaging')}</h2>
      <p class="hint">${label('lbl_privacy_warning_message')}</p>
      ${waitingPhotos(openCase).some(({ isSent }) => !isSent) ? html`<p class="hint">${label('lbl_photo_not_sent')}</p>` : nothing}
      ${grid(openCase, photos)}
      ${isLoading ? html`<p class="hint" role="status">${label('lbl_loading')}</p>` : nothing}
      ${isKnown && photos.length + waitingPhotos(openCase).length === 0 ? html`<p class="hint">${label('lbl_no_photos')}</p>` : nothing}
    </div>
    ${isAdding ? sheet(openCase) : nothing}
  `,
  // Shows the device's list while the new one is being downloaded. The first call passes no flags,
  // so it cannot end the loading state that `reloadGallery` sets.
  async shown() {
    const { openCase } = casePhotosPage.record;
    if (!openCase) return;
    await Promise.all([loadPhotoList(openCase), reloadGallery(openCase)]);
  },
  // Empties the page, which also closes the sheet and discards the thumbnails. `casePage` resets
  // the record only for a different case, so returning to the same case would otherwise show the
  // old state.
  leave() {
    endSent();
    casePhotosPage.change({ photos: [], isLoading: false, isKnown: false, isAdding: false });
  },
});
