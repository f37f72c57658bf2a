import dayjs from 'dayjs';

/** The moment at which a row is written, on the device's clock. Rows are put in order by this text, and a scanner is
 * faster than a second. */
export function writeTime(): string {
  return dayjs().format('YYYY-MM-DD HH:mm:ss.SSS');
}
