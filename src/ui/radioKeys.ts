/**
 * In browsers, an arrow key chooses the next radio button. In this app, a choice often changes the case and closes the
 * page. So arrow keys only move the focus here, and Enter or the space bar chooses.
 */

const steps: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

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
