/** Gives a PDF to the user: a phone shares it or shows it in its viewer, a desktop downloads it. */
import { ask } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { log } from '../core/log.ts';
import { device } from './device.ts';
import { dataURItoBlob } from './pictures.ts';

/** Milliseconds for which the file is kept, because the browser reads it only after the click on the link. */
const downloadTime = 60_000;

function download(file: File): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), downloadTime);
}

const isNamed = (error: unknown, name: string) => error instanceof DOMException && error.name === name;

async function share(file: File): Promise<void> {
  const data = { files: [file] };
  try {
    await navigator.share(data).catch(async (error) => {
      if (!isNamed(error, 'NotAllowedError')) throw error;
      // Sharing is allowed only shortly after a tap, and the tap that requested the file was too long ago.
      const answer = await ask({ text: file.name, buttons: [label('lbl_view')] });
      if (answer === 0) await navigator.share(data);
    });
  } catch (error) {
    // The user has closed the browser's share menu without a choice.
    if (isNamed(error, 'AbortError')) return;
    log(error);
    download(file);
  }
}

/** Gives the PDF in a data URL to the user. Rejects if the data URL contains no file. */
export async function makePDF(PDFFileName: string, pdfBase64: string): Promise<void> {
  const name = PDFFileName.replace(/[^a-z\d. -]/gi, '-');
  const file = new File([dataURItoBlob(pdfBase64)], name, { type: 'application/pdf' });
  if (device.platform !== 'PC' && navigator.canShare?.({ files: [file] })) await share(file);
  else download(file);
}
