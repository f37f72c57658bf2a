/** Draws the sales report: one picture, with a bar for each day of a month. */
import { Picture } from './picture.ts';

const width = 640;
const height = 400;
const margin = 20;
const top = 90;
const ground = height - 40;

const money = (value: number) => `$${Math.round(value).toLocaleString('en-US')}`;

/** `days` contains the sales of each day. */
export function drawSalesChart(title: string, days: readonly number[]): Buffer {
  const picture = new Picture(width, height);
  const highest = Math.max(...days, 1);
  const total = days.reduce((sum, value) => sum + value, 0);
  picture.write(title, margin, margin, 4);
  picture.write(`Total ${money(total)}`, margin, margin + 36, 3, 'blue');
  const step = (width - 2 * margin) / days.length;
  for (const [index, value] of days.entries()) {
    const left = Math.round(margin + index * step);
    const length = Math.round((value / highest) * (ground - top));
    picture.fill('blue', left, ground - length, Math.round(step * 0.7), length);
    if (index % 5 === 0) picture.write(String(index + 1), left, ground + 10, 2);
  }
  picture.fill('grey', margin, ground, width - 2 * margin, 2);
  return picture.toPng();
}
