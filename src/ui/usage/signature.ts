/** The page on which somebody signs for the usage of a case. It also shows a signature that was accepted before. */
import { html, nothing } from 'lit-html';
import { acceptSignature, ownName, readSignature, type Signature } from '../../bl/case/caseSignatures.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { underOverlay } from '../../core/background.ts';
import { confirmDestruction, tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { Signer } from '../../database/case/caseSignatures.ts';
import { openSignaturePad, type SignaturePad } from '../../platform/signaturePad.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { textField } from '../fields.ts';

interface SignaturePage {
  readonly signer: Signer;
  readonly stored: Signature;
  readonly name: string;
  /** The strokes that were drawn since the page was opened. */
  readonly strokes: string;
}

const isStored = ({ strokes, url }: Signature) => strokes !== '' || url !== '';

export async function openSignature(openCase: OpenCase, signer: Signer): Promise<void> {
  const stored = await readSignature(openCase, signer);
  const name = stored.name || (signer === 'salesRep' ? await ownName(openCase) : '');
  signaturePage.open(openCase, { signer, stored, name, strokes: '' });
}

let pad: SignaturePad | undefined;

async function showPad(): Promise<void> {
  const canvas = document.querySelector<HTMLCanvasElement>('#signatureCanvas');
  if (!canvas) return;
  const { stored } = signaturePage.record;
  pad = await openSignaturePad(canvas, stored.strokes, (strokes) => {
    // Remove the focus from the name field. Otherwise the next scan would be typed into the name.
    document.getElementById('signatureName')?.blur();
    signaturePage.change({ strokes });
  });
  if (isStored(stored)) pad.lock();
}

function clear(): void {
  pad?.clear();
  signaturePage.change({ strokes: '' });
}

const accept = (openCase: OpenCase) =>
  underOverlay(async () => {
    const { signer, name, strokes } = signaturePage.record;
    await acceptSignature(openCase, signer, name, strokes);
    pageFramework.goBack();
  });

const titles = { account: 'lbl_account_signature', salesRep: 'lbl_sales_rep_signature' };

/** Asks the user before discarding a signature, because the signer may have left already. */
async function giveUp(): Promise<void> {
  const isDrawn = signaturePage.record.strokes !== '';
  if (isDrawn && !(await confirmDestruction(2087, message('msgErrorPriceUpdateNotSaved')))) return;
  pageFramework.goBack();
}

export const signaturePage: CasePage<SignaturePage> = casePage<SignaturePage>({
  id: 'signature',
  record: { signer: 'account', stored: { name: '', strokes: '', url: '' }, name: '', strokes: '' },
  backId: 'backBtnSignature',
  back: giveUp,
  unsaved: ({ signer, strokes, name }) => (strokes ? `${label(titles[signer])} ${name}` : undefined),
  body(openCase, { signer, stored, name, strokes }) {
    const isLocked = isStored(stored);
    return html`
      <div class="content signing">
        <h2 class=${titles[signer]}>${label(titles[signer])}</h2>
        <ul class="list">
          <li class="row">
            <label for="signatureName">${label('a_name')}</label>
            <input id="signatureName" class="value ${strokes ? 'missing' : ''}" type="text" autocorrect="off"
              enterkeyhint="done" placeholder=${label(strokes ? 'msgNameMissing' : 'msgEnter')} ?disabled=${isLocked || signer === 'salesRep'}
              ${textField({ value: name, onType: (text) => signaturePage.change({ name: text }) })} />
          </li>
        </ul>
        <div class="signature">
          ${
            stored.url && !stored.strokes
              ? html`<img id="signatureUrl" src=${stored.url} alt=${label('a_signature')} />`
              : html`<canvas id="signatureCanvas" aria-label=${label('a_signature')}></canvas>`
          }
        </div>
        <p id="signatureAcceptanceStatement" class="hint">${label('lbl_signature_msg')}</p>
      </div>
      ${
        isLocked
          ? nothing
          : html`<footer class="bottom">
              <button id="btnSignatureClear" class="secondary" type="button" @click=${clear}
                >${label('btnSignatureClear')}</button>
              <button id="btnSignatureCancel" class="secondary" type="button" @click=${() => tryCatch(giveUp)}
                >${label('btnSignatureCancel')}</button>
              <button id="btnSignatureAccept" class="primary" type="button" ?disabled=${!strokes || !name.trim()}
                @click=${() => accept(openCase)}>${label('btnSignatureAccept')}</button>
            </footer>`
      }
    `;
  },
  shown: showPad,
  leave() {
    pad?.close();
    pad = undefined;
  },
});
