/** Converts a server's switch to the stored number: 1 for true, 1 and "1", otherwise 0, even for the text "true". */
export function serverSwitch(value: unknown): 0 | 1 {
  return Number(value) === 1 ? 1 : 0;
}
