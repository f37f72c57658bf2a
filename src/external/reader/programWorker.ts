/** Has one of the two readers' programs look at a picture. */
import { answerCalls } from './calls.ts';
import type { Brightness } from './places.ts';
import { readLines } from './zbar.ts';
import { readPixels } from './zxing.ts';

export type ProgramRequest = { readonly gray: Brightness } | Pick<ImageData, 'width' | 'height' | 'data'>;

answerCalls<ProgramRequest>((request) =>
  'gray' in request ? readLines(request.gray) : readPixels(request as ImageData),
);
