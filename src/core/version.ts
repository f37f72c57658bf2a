/** The version of this build. Of another version's data only unsent work outlives the next start. */
export const version = '24.12.0';
