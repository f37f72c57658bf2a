// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { toastMsg } from '../../src/core/toastMsg.ts';

// As an iPhone before iOS 17. What has succeeded must not end in an error, since nobody could say what it means.
test('a browser that can lay nothing over a page shows the message all the same', () => {
  expect(document.body).not.toHaveProperty('showPopover');
  toastMsg.showMsg('Sent');
  expect(document.body.textContent).toContain('Sent');
});
