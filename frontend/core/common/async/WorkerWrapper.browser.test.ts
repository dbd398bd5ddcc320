/*
 * Runs real workers made from blob URLs, to check the order of messages, the transfer of buffers,
 * the end of a worker and a failed start.
 */
import {expect, it} from 'vitest';
import {WorkerWrapper} from './WorkerWrapper.ts';

const ECHO = `
onmessage = event => postMessage(event.data);
setTimeout(() => postMessage('workerReady'), 20);`;

it('holds messages back until the worker is ready, and drops them after its end', async () => {
  const url = URL.createObjectURL(new Blob([ECHO], {type: 'text/javascript'}));
  const worker = WorkerWrapper.fromURL(url);
  const received: unknown[] = [];
  const {buffer} = new Uint8Array(3);
  await new Promise<void>(resolve => {
    // push() returns the new length, so the second echo ends the wait.
    worker.onmessage = event => received.push(event.data) === 2 && resolve();
    worker.postMessage('first');
    worker.postMessage(buffer, [buffer]);
  });
  expect(received).toEqual(['first', new ArrayBuffer(3)]);
  // A transferred buffer is detached on the sender's side, which leaves it with length 0.
  expect(buffer.byteLength).toBe(0);
  worker.terminate();
  worker.postMessage('late');
  // Gives an unwanted echo time to arrive.
  await new Promise(resolve => setTimeout(resolve, 30));
  expect(received).toHaveLength(2);
});

it('reports a worker that cannot start', async () => {
  const url = URL.createObjectURL(new Blob(['this is no script'], {type: 'text/javascript'}));
  const worker = WorkerWrapper.fromURL(url);
  const event = await new Promise<Event>(resolve => {
    // This worker never reports ready, so the listener must be attached without waiting for that.
    worker.onerror = event => {
      event.preventDefault();
      resolve(event);
    };
  });
  expect(event.type).toBe('error');
});
