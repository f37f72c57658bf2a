/**
 * Returns the milliseconds since the app was started. Unlike the device's clock, this time cannot be changed by the
 * user. The time may stop while the device sleeps.
 */
export const uptime = (): number => performance.now();
