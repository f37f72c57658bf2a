/** Hands a PDF on: a phone shares it or shows it in its viewer, a desktop downloads it. */
import { ask } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { log } from '../core/log.ts';
import { device } from './device.ts';
import { dataURItoBlob } from './pictures.ts';

/** The browser reads the file after the tap on its link. */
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
      // The tap that asked for the file was too long ago, so another is needed.
      const answer = await ask({ text: file.name, buttons: [label('lbl_view')] });
      if (answer === 0) await navigator.share(data);
    });
  } catch (error) {
    // The user has looked at the choice and left it at that.
    if (isNamed(error, 'AbortError')) return;
    log(error);
    download(file);
  }
}

/** Takes a data URL. Rejects when that holds no file. */
export async function makePDF(PDFFileName: string, pdfBase64: string): Promise<void> {
  const name = PDFFileName.replace(/[^a-z\d. -]/gi, '-');
  const file = new File([dataURItoBlob(pdfBase64)], name, { type: 'application/pdf' });
  if (device.platform !== 'PC' && navigator.canShare?.({ files: [file] })) await share(file);
  else download(file);
}
