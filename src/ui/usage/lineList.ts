/** The list of a case's usage. Draws only the first ten and the visible lines, because there can be hundreds. */
import { html, type TemplateResult } from 'lit-html';
import { inParts } from '../../core/lists.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { inSight } from '../inSight.ts';
import { emptyRow } from '../rows.ts';

/** `row` must return an element with the role "listitem", so that screen readers present all parts as one list. */
export function lineList(
  id: string,
  lines: readonly UsageLine[],
  row: (line: UsageLine) => TemplateResult,
): TemplateResult {
  const [first, ...others] = inParts(lines, 10);
  if (!first) return html`<ul id=${id} class="list">${emptyRow(lines, 'lbl_no_entered_items')}</ul>`;
  return html`<div id=${id} class="list" role="list">
    <ul class="names" role="none">${first.map(row)}</ul>
    ${others.map(
      (part) => html`<ul class="names" role="none" ${inSight(part.length, () => part.map(row))}></ul>`,
    )}
  </div>`;
}
