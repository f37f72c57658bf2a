/** Used units as messages name them. */

interface Item {
  readonly catalog: string;
  readonly lotCode?: string | null;
}

export const nameUnit = ({ catalog, lotCode }: Item): string => [catalog, lotCode].filter(Boolean).join(', ');

/** One line for each. */
export const nameUnits = (units: readonly Item[]): string => units.map(nameUnit).join('\n');
