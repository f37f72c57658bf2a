/**
 * Returns the milliseconds since the app was started, independent of the device's clock. The time may stop while the
 * device sleeps.
 */
export const uptime = (): number => performance.now();
