import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const drawMainOverlay = vi.hoisted(() => vi.fn());
const drawCaseSaveOverlay = vi.hoisted(() => vi.fn());
const errorAlert = vi.hoisted(() => vi.fn(async () => {}));
vi.mock('../../src/core/overlays.ts', () => ({ drawMainOverlay, drawCaseSaveOverlay }));
vi.mock('../../src/core/dialogs.ts', () => ({ errorAlert }));

const { background } = await import('../../src/core/background.ts');

const hidden = { shown: false, delayed: false };
const shown = { shown: true, delayed: false };
const delayed = { shown: true, delayed: true };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  background.hide();
  vi.clearAllMocks();
});

test('a second show starts the time anew; after a minute the overlay gives up', () => {
  background.show();
  vi.advanceTimersByTime(50_000);
  expect(drawMainOverlay).toHaveBeenLastCalledWith(delayed);
  background.show();
  vi.advanceTimersByTime(9_999);
  expect(drawMainOverlay).toHaveBeenLastCalledWith(shown);
  vi.advanceTimersByTime(50_000);
  expect(errorAlert).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(drawMainOverlay).toHaveBeenLastCalledWith(hidden);
  expect(errorAlert).toHaveBeenCalledExactlyOnceWith(2096, expect.stringContaining('has timed out'));
});

test('hide stops the timers of both overlays', () => {
  background.showCase('Saving');
  background.hide();
  vi.advanceTimersByTime(60_000);
  expect(drawCaseSaveOverlay).toHaveBeenLastCalledWith(hidden, '');
  expect(errorAlert).not.toHaveBeenCalled();
});

test('the main overlay can still give up after the case overlay was hidden', () => {
  background.show();
  background.showCase();
  background.hideCase();
  vi.advanceTimersByTime(60_000);
  expect(errorAlert).toHaveBeenCalledOnce();
});
