// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { toastMsg } from '../../src/core/toastMsg.ts';

// iPhones before iOS 17 have no popovers. There, a successful action must not end in an error.
test('shows a message even if the browser has no popovers', () => {
  expect(document.body).not.toHaveProperty('showPopover');
  toastMsg.showMsg('Sent');
  expect(document.body.textContent).toContain('Sent');
});
