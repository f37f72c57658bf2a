/**
 * Returns the milliseconds since the app was started. Users cannot change this time, unlike the device's clock. The
 * time may stop while the device sleeps.
 */
export const uptime = (): number => performance.now();
