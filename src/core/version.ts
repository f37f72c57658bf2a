/** The version of this build. The first start of another version deletes the data on the device, except unsent work. */
export const version = '24.12.0';
