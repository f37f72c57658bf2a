/**
 * Converts a switch from the server to 1 or 0. The values `true`, 1 and "1" become 1. All other values become 0, even
 * the text "true".
 */
export function serverSwitch(value: unknown): 0 | 1 {
  return Number(value) === 1 ? 1 : 0;
}
