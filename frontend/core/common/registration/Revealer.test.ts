/*
 * Tests the lookup by class that revealers and linkifiers share, and the console that relies on it
 * to show itself. Stub loaders stand in for panels, so the tests can count loads and inspect what
 * is passed on.
 */
import {afterEach, describe, expect, it, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {Linkifier, registerLinkifier} from './Linkifier.ts';
import {RevealerRegistry, registerRevealer, reveal, revealDestination} from './Revealer.ts';

class Animal {}
class Dog extends Animal {
  override toString() {
    return 'dog';
  }
}

// Both singletons are dropped after each test, since a leftover revealer would make the next
// `reveal` conflict. Linkifiers have no such reset and stay registered for the rest of the run.
afterEach(() => {
  RevealerRegistry.removeInstance();
  Console.removeInstance();
});

describe('reveal', () => {
  it('passes the object to the revealer that can show it', async () => {
    const show = vi.fn(async () => {});
    // Registered for the base class, yet a `Dog` matches because the lookup uses `instanceof`.
    registerRevealer({contextTypes: () => [Animal], loadRevealer: async () => ({reveal: show})});
    const dog = new Dog();
    await reveal(dog, true);
    expect(show).toHaveBeenCalledExactlyOnceWith(dog, true);
  });

  it('fails without a revealer, and with two after loading both', async () => {
    await expect(reveal(new Dog())).rejects.toThrow('No revealers found for dog');
    const loadRevealer = vi.fn(async () => ({reveal: async () => {}}));
    registerRevealer({contextTypes: () => [Dog], loadRevealer});
    registerRevealer({contextTypes: () => [Animal], destination: () => 'the zoo', loadRevealer});
    await expect(reveal(new Dog())).rejects.toThrow('Conflicting reveals found for dog');
    // The conflict is noticed only after both matching revealers have been loaded.
    expect(loadRevealer).toHaveBeenCalledTimes(2);
    // The first registration names no destination and is passed over, so the second one answers. A
    // plain object matches neither and gives null.
    expect([revealDestination(new Dog()), revealDestination({})]).toEqual(['the zoo', null]);
  });
});

it('makes a link with the first linkifier that fits', async () => {
  await expect(Linkifier.linkify(null)).rejects.toThrow("Can't linkify null");
  await expect(Linkifier.linkify(new Dog())).rejects.toThrow('No linkifiers registered for object dog');
  const linkify = vi.fn(() => ({}) as Node);
  registerLinkifier({contextTypes: () => [Dog], loadLinkifier: async () => ({linkify})});
  // This one accepts every object. It comes second, so a `Dog` still goes to the first, while `{}`
  // can only land here.
  registerLinkifier({loadLinkifier: async () => ({linkify: () => ({}) as Node})});
  await Linkifier.linkify({});
  expect(linkify).not.toHaveBeenCalled();
  await Linkifier.linkify(new Dog(), {tooltip: 'woof'});
  expect(linkify).toHaveBeenCalledExactlyOnceWith(expect.any(Dog), {tooltip: 'woof'});
});

it('keeps the messages of the workbench and asks to show errors', async () => {
  const console = Console.instance();
  // Must be requested before the first message is added, because `once` sees only later events.
  const announced = console.once('messageAdded');
  console.warn('a', 'css');
  console.error('b');
  console.error('c', false);
  console.log('d');
  expect(await announced).toBe(console.messages()[0]);
  expect(console.messages().map(({text, level, show, source}) => [text, level, show, source])).toEqual([
    ['a', 'warning', false, 'css'],
    ['b', 'error', true, undefined],
    ['c', 'error', false, undefined],
    ['d', 'info', false, undefined],
  ]);
  // The mapping above can't tell a missing `source` from an undefined one; this checks that the
  // key itself is absent.
  expect('source' in console.messages()[1]).toBe(false);
  const show = vi.fn(async () => {});
  registerRevealer({contextTypes: () => [Console], loadRevealer: async () => ({reveal: show})});
  await console.showPromise();
  expect(show).toHaveBeenCalledWith(console, false);
});
