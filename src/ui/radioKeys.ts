/**
 * The keys that work on radio buttons. With an arrow key, a browser chooses the next radio button of the group. In this
 * app a choice can change the case and close the page. So an arrow key only moves the focus, and the user chooses with
 * Enter or the space bar.
 */

const steps: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

/** Returns the radio buttons of the group that can be chosen, in the order of the page. */
function groupOf({ name }: HTMLInputElement): readonly HTMLInputElement[] {
  const buttons = document.querySelectorAll<HTMLInputElement>('input[type="radio"]:enabled');
  return [...buttons].filter((button) => button.name === name);
}

function onKeyDown(event: KeyboardEvent): void {
  const { target, key, ctrlKey, metaKey, altKey, repeat } = event;
  if (!(target instanceof HTMLInputElement) || target.type !== 'radio' || ctrlKey || metaKey || altKey)
    return;
  const step = steps[key];
  const isChoice = key === 'Enter' || key === ' ';
  if (!step && !isChoice) return;
  event.preventDefault();
  const group = groupOf(target);
  if (step) group[group.indexOf(target) + step]?.focus();
  else if (!repeat) target.click();
}

export function keepArrowsFromChoosing(): void {
  document.addEventListener('keydown', onKeyDown);
}
