/** The web worker that runs ZBar for grey pictures, or ZXing for coloured pictures. */
import { answerCalls } from './calls.ts';
import type { Brightness } from './places.ts';
import { readLines } from './zbar.ts';
import { readPixels } from './zxing.ts';

export type ProgramRequest = { readonly gray: Brightness } | Pick<ImageData, 'width' | 'height' | 'data'>;

answerCalls<ProgramRequest>((request) =>
  'gray' in request ? readLines(request.gray) : readPixels(request as ImageData),
);
