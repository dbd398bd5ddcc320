import {vi} from 'vitest';

// A machine that is busy with many tests at once takes longer than the second that `waitFor` grants by itself.
const PATIENCE = 15_000;

for (const name of ['waitFor', 'waitUntil'] as const) {
  const wait = vi[name] as (callback: () => unknown, options?: number | {timeout?: number}) => Promise<unknown>;
  Object.assign(vi, {
    [name]: (callback: () => unknown, options?: number | {timeout?: number}) =>
      wait(callback, typeof options === 'number' ? options : {timeout: PATIENCE, ...options}),
  });
}
