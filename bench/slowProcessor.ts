/**
 * Slows down the pages of a browser and their workers. The browser's own throttling has no effect on workers. So the
 * processes are stopped for most of the time, in short intervals.
 */
import { Worker } from 'node:worker_threads';
import type { Browser } from '@playwright/test';

const mostProcesses = 50;
const lookEvery = 100;

/** Returns a function that restores the full speed. Pages that are opened later are slowed down too. */
export async function slowProcessor(browser: Browser, times: number): Promise<() => Promise<void>> {
  const session = await browser.newBrowserCDPSession();
  const processes = new Int32Array(new SharedArrayBuffer(4 * mostProcesses));
  const look = async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id);
    processes.set([...pages, ...Array(mostProcesses).fill(0)].slice(0, mostProcesses));
  };
  await look();
  const timer = setInterval(() => look().catch(() => undefined), lookEvery);
  // Use a separate thread, which the work of the sample company cannot delay.
  const brake = new Worker(new URL('./brake.mjs', import.meta.url), { workerData: { processes, times } });
  return async () => {
    clearInterval(timer);
    brake.postMessage('end');
    await new Promise((resolve) => brake.once('exit', resolve));
  };
}
