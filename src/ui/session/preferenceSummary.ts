import { defaultPreferences, setUp, summarisePreferences } from '../../database/session/setUp.ts';

/** Shows the sign-in preferences in one line, here and on the settings page. */
export function showPreferences(): void {
  const text = summarisePreferences(setUp.get() ?? defaultPreferences);
  for (const id of ['preferenceSelections', 'preferenceSelections_Setting']) {
    const summary = document.getElementById(id);
    if (summary) summary.textContent = text;
  }
}
