import dayjs from 'dayjs';

/**
 * Returns the current time of the device, which is stored in new rows. The text includes milliseconds, because several
 * items can be scanned within a second, and rows are sorted by this time.
 */
export function writeTime(): string {
  return dayjs().format('YYYY-MM-DD HH:mm:ss.SSS');
}
