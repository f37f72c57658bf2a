// Lets processes run for one moment of every so many. Plain JavaScript, since Node starts it as a thread.
import { parentPort, receiveMessageOnPort, workerData } from 'node:worker_threads';

const { processes, times } = workerData;
const moment = 4;
const never = new Int32Array(new SharedArrayBuffer(4));

function signal(name) {
  for (const id of processes) {
    try {
      if (id) process.kill(id, name);
    } catch {
      // A page that has been closed.
    }
  }
}

while (!receiveMessageOnPort(parentPort)) {
  signal('SIGSTOP');
  Atomics.wait(never, 0, 0, moment * (times - 1));
  signal('SIGCONT');
  Atomics.wait(never, 0, 0, moment);
}
