/** Measures how much of the page a phone's keyboard covers. The style sheet keeps the page out of the covered part. */
function leaveCoveredFree(view: VisualViewport): void {
  const root = document.documentElement;
  // If the user has zoomed in, parts of the page are invisible for that reason, and nothing counts as covered.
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
