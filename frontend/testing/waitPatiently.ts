import {vi} from 'vitest';
import {PATIENCE} from './patience.mjs';

// By themselves, `waitFor` and `waitUntil` give up after a second.
for (const name of ['waitFor', 'waitUntil'] as const) {
  const wait = vi[name] as (callback: () => unknown, options?: number | {timeout?: number}) => Promise<unknown>;
  Object.assign(vi, {
    [name]: (callback: () => unknown, options?: number | {timeout?: number}) =>
      wait(callback, typeof options === 'number' ? options : {timeout: PATIENCE, ...options}),
  });
}
