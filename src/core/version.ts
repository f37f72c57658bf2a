/** The version of this build. Local data of another version is wiped at the next start. */
export const version = '24.12.0';
