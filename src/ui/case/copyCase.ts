/** Begins a new case as a copy of the open case. */
import { hasMissingLinks } from '../../bl/case/missingLinks.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { giveUpChanges } from './leaveCase.ts';
import { postACase } from './postACase.ts';

/** Copies the case as the page shows it, including changes that are not saved. */
export async function copyCase(openCase: OpenCase): Promise<void> {
  if (await hasMissingLinks(openCase)) throw new NumberedError(2250, message('msgMissingLink'));
  const like = { ...openCase };
  if (await giveUpChanges(openCase)) postACase(openCase.openedFrom, { like, isCopy: true });
}
