/*
 * Runs one suite against two kinds of emitter, a direct subclass of `ObjectWrapper` and a class
 * that gets its events through `eventMixin`, so both must behave alike. The factory in each row
 * makes a fresh emitter for every test, which keeps registrations from leaking between them. The
 * final test puts both kinds into one descriptor list and undoes them together.
 */
import {describe, expect, it, vi} from 'vitest';
import {type EventDescriptor, removeEventListeners} from './EventTarget.ts';
import {eventMixin, ObjectWrapper} from './ObjectWrapper.ts';

interface Events {
  Added: number;
  /**
   * With `undefined` as its data type, this event can be dispatched without a data argument.
   */
  Cleared: undefined;
}

class Emitter extends ObjectWrapper<Events> {}
class Base {
  readonly name: string;
  constructor(name: string) {
    this.name = name;
  }
}
class Mixed extends eventMixin<Events, typeof Base>(Base) {}

describe.each([
  ['ObjectWrapper', () => new Emitter()],
  ['eventMixin', () => new Mixed('a')],
])('%s', (_name, create) => {
  it('calls listeners in order, with their receiver, once per registration', () => {
    const emitter = create();
    const calls: unknown[] = [];
    const receiver = {};
    function listener(this: unknown, event: {data: number}) {
      calls.push([this, event.data]);
    }
    emitter.addEventListener('Added', listener, receiver);
    // A repeated registration is not merged with the first: each call adds a new record, so this
    // listener runs twice per dispatch.
    emitter.addEventListener('Added', listener, receiver);
    emitter.addEventListener('Added', listener);
    emitter.dispatchEventToListeners('Added', 7);
    expect(calls).toEqual([
      [receiver, 7],
      [receiver, 7],
      [undefined, 7],
    ]);
    // One removal takes out both records with this listener and receiver. The third has
    // `undefined` as its receiver, does not match, and alone gets the 8.
    emitter.removeEventListener('Added', listener, receiver);
    emitter.dispatchEventToListeners('Added', 8);
    expect(calls.slice(3)).toEqual([[undefined, 8]]);
    emitter.removeEventListener('Added', listener);
    expect(emitter.hasEventListeners('Added')).toBe(false);
  });

  it('does not call listeners that are added or removed during the dispatch', () => {
    const emitter = create();
    const calls: string[] = [];
    const b = () => calls.push('b');
    const d = () => calls.push('d');
    // The dispatch walks a copy of the records made at its start. `b` is in that copy but marked
    // as disposed, so it is skipped; `d` was added too late to be in it.
    emitter.addEventListener('Cleared', () => {
      calls.push('a');
      emitter.removeEventListener('Cleared', b);
      emitter.addEventListener('Cleared', d);
    });
    emitter.addEventListener('Cleared', b);
    emitter.addEventListener('Cleared', () => calls.push('c'));
    emitter.dispatchEventToListeners('Cleared');
    expect(calls).toEqual(['a', 'c']);
  });

  it('an error in a listener reaches the caller and ends the dispatch', () => {
    const emitter = create();
    const late = vi.fn();
    emitter.addEventListener('Cleared', () => {
      throw new Error('broken');
    });
    emitter.addEventListener('Cleared', late);
    expect(() => emitter.dispatchEventToListeners('Cleared')).toThrow('broken');
    expect(late).not.toHaveBeenCalled();
  });

  it('settles every pending once() with the next event', async () => {
    const emitter = create();
    // Each `once()` listener removes itself before it resolves, so the dispatch of 2 finds nobody
    // and both promises hold 1.
    const pending = Promise.all([emitter.once('Added'), emitter.once('Added')]);
    emitter.dispatchEventToListeners('Added', 1);
    emitter.dispatchEventToListeners('Added', 2);
    expect(await pending).toEqual([1, 1]);
    expect(emitter.hasEventListeners('Added')).toBe(false);
  });
});

it('removes a list of registrations from their emitters and empties the list', () => {
  const emitters = [new Emitter(), new Mixed('a')];
  const listener = vi.fn();
  // The emitter doubles as the receiver, so the removal only works if the descriptor carries
  // `thisObject` along with the listener.
  const descriptors: EventDescriptor[] = emitters.map(emitter => emitter.addEventListener('Added', listener, emitter));
  removeEventListeners(descriptors);
  for (const emitter of emitters) {
    emitter.dispatchEventToListeners('Added', 1);
  }
  expect(listener).not.toHaveBeenCalled();
  expect(descriptors).toEqual([]);
});
