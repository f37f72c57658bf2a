// Stops the processes repeatedly, so that they run for only one of `times` moments. This file is plain JavaScript,
// because Node starts it as a thread.
import { parentPort, receiveMessageOnPort, workerData } from 'node:worker_threads';

const { processes, times } = workerData;
const moment = 4;
const never = new Int32Array(new SharedArrayBuffer(4));

function signal(name) {
  for (const id of processes) {
    try {
      if (id) process.kill(id, name);
    } catch {
      // Ignore pages that have been closed.
    }
  }
}

while (!receiveMessageOnPort(parentPort)) {
  signal('SIGSTOP');
  Atomics.wait(never, 0, 0, moment * (times - 1));
  signal('SIGCONT');
  Atomics.wait(never, 0, 0, moment);
}
