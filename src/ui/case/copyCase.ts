/** Begins a case like the one that is open. */
import { hasMissingLinks } from '../../bl/case/missingLinks.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { giveUpChanges } from './leaveCase.ts';
import { postACase } from './postACase.ts';

/** The copy is of what the page shows, also when that is never saved in this case. */
export async function copyCase(openCase: OpenCase): Promise<void> {
  if (await hasMissingLinks(openCase)) throw new NumberedError(2250, message('msgMissingLink'));
  const like = { ...openCase };
  if (await giveUpChanges(openCase)) postACase(openCase.openedFrom, { like, isCopy: true });
}
