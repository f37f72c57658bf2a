/** Asks the user for the day or the time of a surgery. */
import { moveSurgery } from '../../bl/case/arrival.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { label } from '../../core/labels.ts';
import { pickDay, pickTime } from '../dateTimePickers.ts';

export async function openSurgeryDate(openCase: OpenCase): Promise<void> {
  const { surgeryDate } = openCase.record;
  const chosen = await pickDay(label('lbl_surgery_date'), surgeryDate);
  if (chosen && chosen !== surgeryDate) moveSurgery(openCase, { surgeryDate: chosen });
}

export async function openSurgeryTime(openCase: OpenCase): Promise<void> {
  const { surgeryTime } = openCase.record;
  const chosen = await pickTime(label('lbl_surgery_time'), surgeryTime);
  if (chosen && chosen !== surgeryTime) moveSurgery(openCase, { surgeryTime: chosen });
}
