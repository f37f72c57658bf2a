/**
 * The version of this build. When another version starts for the first time, it deletes all data on the device except
 * unsent work.
 */
export const version = '24.12.0';
