/** Records all items of a sticker sheet from one picture. The picture can be added to the photos of the case. */
import { nameCase } from '../../bl/case/nameCase.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { isServerCase } from '../../bl/case/serverCase.ts';
import { endSent, preparePhoto, updatePhoto } from '../../bl/case/waitingPhotos.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { scanSettings } from '../../bl/scans/scannedItem.ts';
import { postUsageList } from '../../bl/usage/postUsageList.ts';
import { underOverlay } from '../../core/background.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { withNews } from '../notices.ts';
import { confirmSheetItems } from '../scans/sheetItems.ts';
import { scanSheet } from '../scans/sheetScanner.ts';

const addImageToImaging = (openCase: OpenCase, picture: Blob) =>
  withNews(
    () => nameCase(openCase.id),
    async ({ notify }) => {
      const photo = await preparePhoto(openCase, picture);
      if (!photo) return;
      const isToBeTold = await updatePhoto(photo);
      endSent();
      if (isToBeTold) void notify(new NumberedError(1040, message('msgPhotoUploadSuccessful')));
    },
  );

interface EnteredSheet {
  readonly count: number;
  readonly refusals: readonly string[];
}

/** `quantity`: the number of units of each item. Returns undefined if the user cancels. */
export async function scanStickers(openCase: OpenCase, quantity: number): Promise<EnteredSheet | undefined> {
  const sheet = await scanSheet();
  if (!sheet) return undefined;
  const canAddPicture = isOnline() && isServerCase(openCase);
  const chosen = await confirmSheetItems(sheet.codes, scanSettings(openCase.settings), canAddPicture);
  if (!chosen) return undefined;
  const { entries, addsPicture } = chosen;
  // Do not wait for the upload of the picture, because it can take minutes.
  if (addsPicture) void addImageToImaging(openCase, sheet.picture);
  const refusals = await underOverlay(() => postUsageList(openCase, entries, quantity));
  return refusals && { count: entries.length - refusals.length, refusals };
}
