/** The photos that the server has of a case: seen, added and deleted here. */
import './photos.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  deletePhoto,
  dropPhoto,
  getImgBase64,
  getPhotoListAll,
  imagingFromTheServer,
  preparePhoto,
  readThumbnail,
  updatePhoto,
  type WaitingPhoto,
  waitingPhotos,
} from '../../bl/case/casePhotos.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { requireServerCase } from '../../bl/case/serverCase.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { cover, underOverlay } from '../../core/background.ts';
import { alert, confirmDestruction, errorAlert, tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { hasCamera, pickPicture } from '../../platform/photoSource.ts';
import { jpegUrl } from '../../platform/pictures.ts';
import { icons } from '../icons.ts';
import { type CasePage, casePage } from './casePage.ts';
import { showViewerFull } from './photoViewer.ts';

interface Thumbnail {
  readonly id: number;
  /** Empty until it has been drawn. */
  readonly url: string;
}

interface CasePhotos {
  readonly photos: readonly Thumbnail[];
  /** The choice where a new photo comes from lies open. */
  readonly isAdding: boolean;
}

const isShown = (openCase: OpenCase) =>
  pageFramework.currentPage === casePhotosPage.id && casePhotosPage.record.openCase === openCase;

/** One after the other: the pictures themselves would not all fit into a phone's memory. */
async function loadPhotoList(openCase: OpenCase): Promise<void> {
  const ids = await getPhotoListAll(openCase);
  const urls = new Map(casePhotosPage.record.photos.map(({ id, url }) => [id, url]));
  const show = () => casePhotosPage.change({ photos: ids.map((id) => ({ id, url: urls.get(id) ?? '' })) });
  if (isShown(openCase)) show();
  for (const id of ids.filter((one) => !urls.get(one))) {
    if (!isShown(openCase)) return;
    urls.set(id, await readThumbnail(openCase, id));
    if (isShown(openCase)) show();
  }
}

/** What cannot be fetched leaves the page as it is. The device may hold the photos of another case by now. */
async function reloadGallery(openCase: OpenCase): Promise<void> {
  if (!isShown(openCase)) return;
  await imagingFromTheServer(openCase).catch(log);
  await loadPhotoList(openCase);
}

/** From the row of the case page. */
export async function openCasePhotos(openCase: OpenCase): Promise<void> {
  if (!isOnline()) throw new NumberedError(1038, message('msgErrorImagingInOfflineMode'));
  requireServerCase(openCase);
  const isStillHere = pageFramework.thisVisit();
  await underOverlay(async () => {
    try {
      await imagingFromTheServer(openCase);
    } catch (error) {
      log(error);
      return;
    }
    if (isStillHere()) pageFramework.goToLeft('#caseDetailList_imaging');
  });
}

/** The words of success differ between a photo that was just taken and all others. */
async function sendPhoto(openCase: OpenCase, photo: WaitingPhoto, isJustTaken: boolean): Promise<void> {
  const isToBeTold = await updatePhoto(photo).finally(() => reloadGallery(openCase));
  if (!isToBeTold) return;
  const text = message('msgPhotoUploadSuccessful');
  void (isJustTaken ? alert(text) : errorAlert(1040, text));
}

async function addPhoto(openCase: OpenCase, source: 'camera' | 'library'): Promise<void> {
  casePhotosPage.change({ isAdding: false });
  const isFromCamera = source === 'camera';
  if (isFromCamera && !hasCamera) throw new NumberedError(1042, message('msgCameraNotSupported'));
  const file = await pickPicture(source);
  if (!file) {
    if (hasCamera) throw new NumberedError(1041, message('msgPhotoUploadFailed'));
    return;
  }
  const photo = await underOverlay(() => preparePhoto(openCase, file));
  if (!photo) return;
  // It is in sight while it is on its way, which takes minutes on a weak line.
  casePhotosPage.draw();
  await sendPhoto(openCase, photo, isFromCamera);
}

const closeButton = () => ({ id: 'btnCloseImg', value: '', text: label('txt_close') });
const deleteButton = () => ({ id: 'btnDeleteImg', value: 'delete', text: label('lbl_delete') });

const isToBeDeleted = () => confirmDestruction(2070, message('msgAreYouSureDeleteImage'));

async function imgDeleteImg(openCase: OpenCase, photoId: number): Promise<void> {
  if (!(await isToBeDeleted())) return;
  const { photos } = casePhotosPage.record;
  casePhotosPage.change({ photos: photos.filter(({ id }) => id !== photoId) });
  await deletePhoto(openCase, photoId).finally(() => loadPhotoList(openCase));
  await errorAlert(1040, message('msgPhotoUploadSuccessful'));
}

async function openPhoto(openCase: OpenCase, photoId: number): Promise<void> {
  const uncover = cover();
  const picture = await getImgBase64(photoId).finally(uncover);
  if (!isShown(openCase)) return;
  const buttons = [closeButton(), deleteButton()];
  const answer = await failingWith([2019, 'msgLargeImgUnableToMake'], () =>
    showViewerFull(jpegUrl(picture), buttons),
  );
  if (answer === 'delete') await imgDeleteImg(openCase, photoId);
}

async function openWaitingPhoto(openCase: OpenCase, photo: WaitingPhoto): Promise<void> {
  const sendButton = { id: 'btnSendImg', value: 'send', text: label('btnMultiBarcodeUpload') };
  const answer = await showViewerFull(jpegUrl(photo.picture), [closeButton(), sendButton, deleteButton()]);
  if (answer === 'send') await sendPhoto(openCase, photo, false);
  if (answer !== 'delete' || !(await isToBeDeleted())) return;
  const isGone = dropPhoto(photo);
  casePhotosPage.draw();
  await isGone.finally(() => reloadGallery(openCase));
}

const picture = (url: string, name: string) => (url ? html`<img src=${url} alt=${name} />` : nothing);

function grid(openCase: OpenCase, photos: readonly Thumbnail[]): TemplateResult {
  const name = label('a_imaging');
  return html`<ul id="ulCaseDetailListImaging" class="photos">
    ${waitingPhotos(openCase).map(
      (photo) => html`<li>
        <button type="button" @click=${() => tryCatch(() => openWaitingPhoto(openCase, photo))}>
          ${picture(photo.thumbnail, name)}<span class="notSent">Not sent</span>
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
  record: { photos: [], isAdding: false },
  backId: 'btnCaseDetailListImagingBack',
  action:
    () => html`<button id="btnAddImg" class="action" type="button" aria-label=${label('uploadImageMBScanning')}
    @click=${() => casePhotosPage.change({ isAdding: true })}>${icons.addPhoto}</button>`,
  body: (openCase, { photos, isAdding }) => html`
    <div class="content">
      <h2 id="a_imaging">${label('a_imaging')}</h2>
      <p class="hint">${label('lbl_privacy_warning_message')}</p>
      ${grid(openCase, photos)}
    </div>
    ${isAdding ? sheet(openCase) : nothing}
  `,
  shown() {
    const { openCase } = casePhotosPage.record;
    return openCase && loadPhotoList(openCase);
  },
  leave: () => casePhotosPage.change({ photos: [], isAdding: false }),
});
