/**
 * A phone's keyboard lies over the page, and over the buttons at its foot. The style sheet leaves free what the
 * properties set here say.
 */
function leaveCoveredFree(view: VisualViewport): void {
  const root = document.documentElement;
  // Whoever has enlarged the page looks at a part of it.
  const isWhole = view.scale === 1;
  const above = isWhole ? Math.round(view.offsetTop) : 0;
  const below = isWhole ? Math.max(0, Math.round(root.clientHeight - above - view.height)) : 0;
  root.style.setProperty('--covered-above', `${above}px`);
  root.style.setProperty('--covered-below', `${below}px`);
  root.classList.toggle('typing', below > 0);
  if (below > 0) document.activeElement?.scrollIntoView({ block: 'nearest' });
}

export function followKeyboard(): void {
  const { visualViewport: view } = window;
  if (!view) return;
  for (const event of ['resize', 'scroll']) view.addEventListener(event, () => leaveCoveredFree(view));
}
