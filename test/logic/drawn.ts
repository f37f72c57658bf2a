/** Draws a page from a record, without a browser. The test file must begin with `// @vitest-environment happy-dom`. */
import { render } from 'lit-html';
import type { Page } from '../../src/ui/page.ts';

export function drawn<Shown extends object>(page: Page<Shown>, values: Partial<Shown>): HTMLElement {
  const element = document.createElement('section');
  render(page.view({ ...page.record, ...values }), element);
  return element;
}
