/** A switch as the tables hold it: 1 for true and 1, the text "1" too; 0 for all else, the text "true" included. */
export function serverSwitch(value: unknown): 0 | 1 {
  return Number(value) === 1 ? 1 : 0;
}
