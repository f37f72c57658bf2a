// @vitest-environment happy-dom
import { html, render } from 'lit-html';
import { expect, test, vi } from 'vitest';
import { inSight } from '../../src/ui/inSight.ts';

test('removes rows that are scrolled out of sight, unless the focus is in one of them', async () => {
  let scroll: (isIntersecting: boolean) => void = () => undefined;
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(follow: (entries: unknown[]) => void) {
        const boundingClientRect = { width: 1, height: 1 };
        scroll = (isIntersecting) =>
          follow([{ target: document.querySelector('ul'), isIntersecting, boundingClientRect }]);
      }
      observe = () => scroll(true);
    },
  );
  const rows = () => html`<li><input /></li>`;
  render(html`<div class="content"><ul ${inSight(1, rows)}></ul></div>`, document.body);
  const field = () => document.querySelector('input');
  await vi.waitFor(() => expect(field()).not.toBeNull());
  field()?.focus();
  scroll(false);
  expect(document.activeElement).toBe(field());
  field()?.blur();
  scroll(true);
  scroll(false);
  expect(field()).toBeNull();
});
