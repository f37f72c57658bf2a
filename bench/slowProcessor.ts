/**
 * Slows a browser's pages together with their workers, which the browser's own throttling leaves alone: their processes
 * are stopped for most of every moment.
 */
import { Worker } from 'node:worker_threads';
import type { Browser } from '@playwright/test';

const mostProcesses = 50;
const lookEvery = 100;

/** Gives what ends it again. New pages are slowed as they appear. */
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
  // On a thread of its own, which the sample company never holds up.
  const brake = new Worker(new URL('./brake.mjs', import.meta.url), { workerData: { processes, times } });
  return async () => {
    clearInterval(timer);
    brake.postMessage('end');
    await new Promise((resolve) => brake.once('exit', resolve));
  };
}
