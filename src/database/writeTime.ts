import dayjs from 'dayjs';

/**
 * Returns the time at which a row is written, by the device's clock. The text includes milliseconds, because rows are
 * sorted by it, and several items can be scanned within a second.
 */
export function writeTime(): string {
  return dayjs().format('YYYY-MM-DD HH:mm:ss.SSS');
}
