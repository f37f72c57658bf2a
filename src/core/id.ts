/** The server sends ids as numbers. Ids that are part of a list or a field are texts. */
export type Id = string | number;

export const isSameId = (one: Id | null | undefined, other: Id | null | undefined): boolean =>
  String(one) === String(other);
