/** Ids come as numbers from the server, and as texts where they stand in a list or a field. */
export type Id = string | number;

export const isSameId = (one: Id | null | undefined, other: Id | null | undefined): boolean =>
  String(one) === String(other);
