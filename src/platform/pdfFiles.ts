/** Opens a PDF in the share menu of a phone, where the user can send or view it. On a desktop, downloads the PDF. */
import { ask } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { log } from '../core/log.ts';
import { device } from './device.ts';
import { dataURItoBlob } from './pictures.ts';

/** Milliseconds for which the file is kept. The browser reads the file only after the click on the link. */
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
      // Browsers allow sharing only shortly after a tap. If the server was slow, the user must tap again.
      const answer = await ask({ text: file.name, buttons: [label('lbl_view')] });
      if (answer === 0) await navigator.share(data);
    });
  } catch (error) {
    // The user has closed the share menu.
    if (isNamed(error, 'AbortError')) return;
    log(error);
    download(file);
  }
}

/** Shares or downloads the PDF. Rejects if the data URL is not valid. */
export async function makePDF(PDFFileName: string, pdfBase64: string): Promise<void> {
  const name = PDFFileName.replace(/[^a-z\d. -]/gi, '-');
  const file = new File([dataURItoBlob(pdfBase64)], name, { type: 'application/pdf' });
  if (device.platform !== 'PC' && navigator.canShare?.({ files: [file] })) await share(file);
  else download(file);
}
