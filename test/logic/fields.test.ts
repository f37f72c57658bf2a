// @vitest-environment happy-dom
import { readdirSync, readFileSync } from 'node:fs';
import { html, render } from 'lit-html';
import { expect, test } from 'vitest';
import { markField, textField } from '../../src/ui/fields.ts';

test('only ui/fields.ts binds the values and events of fields', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.ts'),
  );
  const binding = /[\s"}](?:\.(?:value|checked|selected|defaultValue)|@(?:input|change))=/;
  expect(files.filter((name) => binding.test(readFileSync(`src/${name}`, 'utf8')))).toEqual(['ui/fields.ts']);
});

test('keeps the text while the user types, and shows the value of the record afterwards', async () => {
  const taken: string[] = [];
  const draw = (value: string) =>
    render(html`<input ${textField({ value, onEnter: (text) => taken.push(text) })} />`, document.body);
  draw('one');
  const field = document.querySelector('input') as HTMLInputElement;
  field.focus();
  draw('two');
  expect(field.value).toBe('two');
  field.value = 'typed';
  draw('three');
  expect([field.value, taken]).toEqual(['typed', []]);
  field.blur();
  expect(taken).toEqual(['typed']);
  await Promise.resolve();
  await expect.poll(() => field.value).toBe('three');
});

test.each([
  [
    [1, 2],
    [2, 3],
  ],
  [
    [1, 2],
    [2, 1],
  ],
  [
    [1, 2],
    [0, 1, 2],
  ],
])('selects one radio button in each group when the groups %j are replaced by the groups %j', (...lists) => {
  for (const list of lists) {
    // The number of the group decides which of its three buttons is selected.
    const group = (name: number) =>
      [0, 1, 2].map((place) =>
        markField({ group: `group${name}`, isOn: place === name % 3, onTap: () => {} }),
      );
    render(
      list.map((name) => html`<p>${group(name).map((mark) => html`<input type="radio" ${mark} />`)}</p>`),
      document.body,
    );
    const marked = [...document.querySelectorAll('p')].map((row) =>
      [...row.querySelectorAll('input')].map(({ checked }) => checked).indexOf(true),
    );
    expect(marked).toEqual(list.map((name) => name % 3));
  }
});
