import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const drawLoadingOverlay = vi.hoisted(() => vi.fn());
const errorAlert = vi.hoisted(() => vi.fn(async () => {}));
const isDialogOpen = vi.hoisted(() => vi.fn(() => false));
vi.mock('../../src/core/overlays.ts', () => ({ drawLoadingOverlay }));
vi.mock('../../src/core/dialogs.ts', () => ({ errorAlert, isDialogOpen }));

const { cover, uncoverAll, underOverlay } = await import('../../src/core/background.ts');

const shown = { waitText: undefined, isDelayed: false };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  uncoverAll();
  vi.clearAllMocks();
  isDialogOpen.mockReturnValue(false);
});

test('removes the overlay when the last piece of work ends', () => {
  const uncover = cover();
  const uncoverSaving = cover('Saving');
  expect(drawLoadingOverlay).toHaveBeenLastCalledWith({ waitText: 'Saving', isDelayed: false });
  uncoverSaving();
  uncoverSaving();
  expect(drawLoadingOverlay).toHaveBeenLastCalledWith(shown);
  uncover();
  expect(drawLoadingOverlay).toHaveBeenLastCalledWith(undefined);
  vi.advanceTimersByTime(60_000);
  expect(errorAlert).not.toHaveBeenCalled();
});

test('removes the overlay and shows a message one minute after the newest work began', () => {
  cover();
  vi.advanceTimersByTime(50_000);
  expect(drawLoadingOverlay).toHaveBeenLastCalledWith({ waitText: undefined, isDelayed: true });
  cover();
  vi.advanceTimersByTime(9_999);
  expect(drawLoadingOverlay).toHaveBeenLastCalledWith(shown);
  vi.advanceTimersByTime(50_000);
  expect(errorAlert).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(drawLoadingOverlay).toHaveBeenLastCalledWith(undefined);
  expect(errorAlert).toHaveBeenCalledExactlyOnceWith(2096, expect.stringContaining('has timed out'));
});

test('keeps the overlay as long as a dialog waits for the user', () => {
  cover();
  isDialogOpen.mockReturnValue(true);
  vi.advanceTimersByTime(100_000);
  expect(errorAlert).not.toHaveBeenCalled();
  isDialogOpen.mockReturnValue(false);
  vi.advanceTimersByTime(60_000);
  expect(errorAlert).toHaveBeenCalledOnce();
});

test('stops waiting after a minute, even if the work has not ended', async () => {
  const waited = underOverlay(() => new Promise<string>(() => undefined));
  vi.advanceTimersByTime(60_000);
  expect(await waited).toBeUndefined();
});
