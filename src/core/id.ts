/** An id from the server. Most ids are numbers, but ids that were read from packed lists or fields are texts. */
export type Id = string | number;

export const isSameId = (one: Id | null | undefined, other: Id | null | undefined): boolean =>
  String(one) === String(other);
