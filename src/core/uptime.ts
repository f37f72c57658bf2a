/** Milliseconds since the app was started, by a clock that nobody can set. It may stand still while the device sleeps. */
export const uptime = (): number => performance.now();
