/*
 * Exercises the helpers of this folder through their public calls: encoding, ranges, history,
 * prefix search, pending lookups, progress, locking and lazy values. The cases share no objects;
 * each builds its own, so they can run in any order. Within a case, order matters: many assertions
 * gather several calls in one array literal, which JavaScript evaluates from left to right, so a
 * later entry sees the effects of an earlier one. Small local helpers turn strings or names into
 * the objects under test, to keep the expected values readable.
 */
import {describe, expect, it, vi} from 'vitest';
import * as Base64 from './Base64.ts';
import {lazy} from './Lazy.ts';
import {Mutex} from './Mutex.ts';
import {CompositeProgress, type Progress, ProgressProxy} from './Progress.ts';
import {ResolverBase} from './ResolverBase.ts';
import {Segment, SegmentedRange} from './SegmentedRange.ts';
import {SimpleHistoryManager} from './SimpleHistoryManager.ts';
import {TextDictionary} from './TextDictionary.ts';
import {Trie} from './Trie.ts';

describe('Base64', () => {
  // Padding is optional on input: "TWE" and "TWE=" both give 77, 97. The last row covers "+" and
  // "/", the two symbols that are neither letters nor digits, as well as a zero byte.
  it.each([
    ['', []],
    ['TWE=', [77, 97]],
    ['TQ==', [77]],
    ['TWFu', [77, 97, 110]],
    ['TWE', [77, 97]],
    ['+/8A', [251, 255, 0]],
  ])('decodes %j', (text, bytes) => expect([...new Uint8Array(Base64.decode(text))]).toEqual(bytes));

  it('encodes more bytes than a call takes arguments', async () => {
    // Storing into a Uint8Array keeps the value modulo 256, so the bytes cycle through 0 to 255.
    // The length matters more: spreading this many values into a single function call can exceed
    // the engine's argument limit.
    const bytes = Uint8Array.from({length: 200_000}, (_, i) => i);
    expect(new Uint8Array(Base64.decode(await Base64.encode(new Blob([bytes]))))).toEqual(bytes);
  });
});

describe('SegmentedRange', () => {
  // Each segment is written as "begin end data", and the result is read back in the same form.
  // Segments are appended in the given order, which decides who wins where they overlap.
  const append = (merge: ConstructorParameters<typeof SegmentedRange<string>>[0], ...segments: string[]) => {
    const range = new SegmentedRange<string>(merge);
    for (const segment of segments) {
      const [begin, end, data] = segment.split(' ');
      range.append(new Segment(Number(begin), Number(end), data));
    }
    return range.segments().map(({begin, end, data}) => `${begin} ${end} ${data}`);
  };

  // In the first row, b lands inside a and splits it, so a survives on both sides. In the second,
  // c cuts the end of a to 2 and the start of b to 8. In the third, c swallows both.
  it.each([
    [
      ['0 10 a', '3 5 b'],
      ['0 3 a', '3 5 b', '5 10 a'],
    ],
    [
      ['0 5 a', '6 10 b', '2 8 c'],
      ['0 2 a', '2 8 c', '8 10 b'],
    ],
    [['1 2 a', '3 4 b', '0 9 c'], ['0 9 c']],
  ])('lets later segments clip and cover: %j', (segments, expected) => {
    expect(append(undefined, ...segments)).toEqual(expected);
  });

  it('merges neighbours that belong together', () => {
    // Returns the left segment with its old end, yet the expected result is "0 9 a", so the range
    // itself has to extend the end. Appending 4 to 8 first clips 0 to 5 down to 0 to 4; the pieces
    // then touch at 4 and at 8 and join. The b segment touches at 9 but differs in data, so it
    // stays apart.
    const merge = (a: Segment<string>, b: Segment<string>) => (a.data === b.data && a.end >= b.begin ? a : null);
    expect(append(merge, '0 5 a', '8 9 a', '4 8 a', '9 10 b')).toEqual(['0 9 a', '9 10 b']);
  });
});

describe('SimpleHistoryManager', () => {
  const place = (name: string, isValid = true) => ({name, valid: () => isValid, reveal: vi.fn()});

  it('keeps its depth and drops the way forward', () => {
    const history = new SimpleHistoryManager(2);
    const [a, b, c, d] = [...'abcd'].map(name => place(name));
    for (const entry of [a, b, c]) {
      history.push(entry);
    }
    // Revealing a place may itself try to record a place. That push must be ignored during a
    // rollback, or it would cut off the way forward to c.
    b.reveal.mockImplementation(() => history.push(a));
    // With a depth of 2, pushing c has dropped a, so after one step back b is the oldest entry and
    // only c lies ahead.
    expect([history.rollback(), history.active(), history.canRollback(), history.canRollover()]).toEqual([
      true,
      b,
      false,
      true,
    ]);
    // A push from the middle discards what lay ahead: c goes, and the history becomes b, d.
    history.push(d);
    expect([history.active(), history.rollover(), history.rollback()]).toEqual([d, false, true]);
  });

  it('skips places that are no longer valid, and removes filtered ones', () => {
    const history = new SimpleHistoryManager(9);
    const entries = [place('a'), place('b', false), place('c'), place('d')];
    for (const entry of entries) {
      history.push(entry);
    }
    history.rollback();
    // The active entry is c at index 2; b at index 1 is invalid, so the search goes on to a at
    // index 0.
    expect(history.getPreviousValidIndex()).toBe(0);
    // Removing a, which lies before the active entry, shifts the indexes, but c must stay active.
    history.filterOut(entry => entry === entries[0] || entry === entries[3]);
    expect([history.active(), history.canRollover()]).toEqual([entries[2], false]);
    history.filterOut(() => true);
    expect([history.active(), history.empty()]).toEqual([null, true]);
  });
});

describe('Trie', () => {
  it('finds words and prefixes', () => {
    const trie = Trie.newStringTrie();
    for (const word of ['ab', 'abc', 'x😀', 'a']) {
      trie.add(word);
    }
    expect(trie.words('a')).toEqual(['a', 'ab', 'abc']);
    // With true, only whole added words count, so "abd" yields "ab". The emoji takes two UTF-16
    // units and must not be split.
    expect([trie.longestPrefix('abd', true), trie.longestPrefix('x😀y', true)]).toEqual(['ab', 'x😀']);
    expect([trie.remove('ab'), trie.remove('ab'), trie.has('abc')]).toEqual([true, false, true]);
    // Once "ab" is removed, the longest whole word is "a", but the path "ab" still exists because
    // "abc" runs through it.
    expect([trie.longestPrefix('abd', true), trie.longestPrefix('abd', false)]).toEqual(['a', 'ab']);
    trie.remove('abc');
    trie.add('bcd');
    expect(trie.words()).toEqual(['a', 'x😀', 'bcd']);
    // No word is left below "ab", so adding "bcd" after the removals must not bring anything back
    // under the old path.
    expect(trie.words('ab')).toEqual([]);
  });

  it('works on lists', () => {
    const trie = Trie.newArrayTrie<string>();
    trie.add(['src', 'a']);
    expect(trie.longestPrefix(['src', 'b'], false)).toEqual(['src']);
    expect(trie.words(['src'])).toEqual([['src', 'a']]);
  });

  it('counts words in a dictionary', () => {
    const dictionary = new TextDictionary();
    dictionary.addWord('one');
    dictionary.addWord('one');
    dictionary.removeWord('one');
    // Removing a word that was never added has no effect.
    dictionary.removeWord('none');
    expect([dictionary.hasWord('one'), dictionary.wordCount('one'), dictionary.wordsWithPrefix('o')]).toEqual([
      true,
      1,
      ['one'],
    ]);
    dictionary.removeWord('one');
    expect(dictionary.wordsWithPrefix('')).toEqual([]);
  });
});

/**
 * Backs the lookup with a map and records whether the base class currently wants to listen, so
 * that tests can observe both.
 */
class Resolver extends ResolverBase<number, string> {
  readonly objects = new Map<number, string>();
  isListening = false;
  protected getForId(id: number): string | null {
    return this.objects.get(id) ?? null;
  }
  protected startListening(): void {
    this.isListening = true;
  }
  protected stopListening(): void {
    this.isListening = false;
  }
}

describe('ResolverBase', () => {
  it('listens while somebody waits', async () => {
    const resolver = new Resolver();
    resolver.objects.set(1, 'one');
    const callback = vi.fn();
    // A known object is returned at once, and the callback is not called; the final check of
    // exactly one call, with "two", relies on this.
    expect([await resolver.waitFor(1), resolver.tryGet(1, callback), resolver.isListening]).toEqual([
      'one',
      'one',
      false,
    ]);
    const two = resolver.waitFor(2);
    expect([resolver.tryGet(2, callback), resolver.isListening]).toEqual([null, true]);
    // The value comes with the call and 2 is never put in the map. One call settles both the
    // promise and the callback, after which listening stops.
    resolver.onResolve(2, 'two');
    expect([await two, resolver.isListening]).toEqual(['two', false]);
    expect(callback).toHaveBeenCalledExactlyOnceWith('two');
  });

  it('fails all waits when cleared', async () => {
    const resolver = new Resolver();
    // This wait has a callback but no promise for the caller to handle, so clearing must not leave
    // an unhandled rejection behind, which Vitest would report as an error.
    resolver.tryGet(3, () => {});
    const waits = Promise.allSettled([resolver.waitFor(1), resolver.waitFor(2)]);
    resolver.clear();
    expect((await waits).map(result => result.status === 'rejected' && result.reason.message)).toEqual([
      'Object with 1 never resolved.',
      'Object with 2 never resolved.',
    ]);
  });
});

describe('Progress', () => {
  it('weighs sub-tasks and is done with the last of them', () => {
    const parent = {
      setTotalWork: vi.fn(),
      setWorked: vi.fn(),
      done: vi.fn(),
      isCanceled: () => true,
      setTitle: vi.fn(),
    };
    const finished = vi.fn();
    const composite = new CompositeProgress(new ProgressProxy(parent as unknown as Progress, finished));
    const [small, large] = [composite.createSubProgress(), composite.createSubProgress(3)];
    small.setTotalWork(10);
    large.setTotalWork(2);
    large.incrementWorked();
    // The weights are 1 and 3, four in total. The large task is half done, giving 3 × 0.5 / 4 =
    // 0.375.
    expect(parent.setWorked).toHaveBeenLastCalledWith(0.375, undefined);
    large.done();
    // A repeated done must not count twice, or the parent would finish while the small task is
    // still open.
    large.done();
    expect([finished.mock.calls.length, small.isCanceled()]).toEqual([0, true]);
    small.done();
    expect(parent.setWorked).toHaveBeenLastCalledWith(1, undefined);
    expect([finished.mock.calls.length, parent.done.mock.calls.length]).toEqual([1, 1]);
  });
});

it('lets one holder in at a time, in order, also after a failure', async () => {
  const mutex = new Mutex();
  const log: string[] = [];
  const release = await mutex.acquire();
  const failing = mutex.run(async () => {
    log.push('first');
    throw new Error('broken');
  });
  const second = mutex.run(() => log.push('second'));
  // Gives queued callbacks a chance to run, so the empty log shows that they are really held back
  // by the lock.
  await Promise.resolve();
  expect(log).toEqual([]);
  release();
  await expect(failing).rejects.toThrow('broken');
  // The 2 is what push returns, the new length of the log, so run passes on the result of a plain
  // synchronous function too.
  expect([await second, log]).toEqual([2, ['first', 'second']]);
});

it('runs a lazy producer once, even if it throws', () => {
  // Returning undefined shows that the cache cannot use the value itself to tell whether the
  // producer has run.
  const produce = vi.fn(() => undefined);
  const get = lazy(produce);
  expect([get(), get(), produce.mock.calls.length]).toEqual([undefined, undefined, 1]);
  const fail = vi.fn(() => {
    throw 'plain text';
  });
  const getFailure = lazy(fail);
  // The thrown string arrives wrapped in an Error, and the second call throws again without
  // running the producer.
  expect(getFailure).toThrow(new Error('plain text'));
  expect(getFailure).toThrow('plain text');
  expect(fail).toHaveBeenCalledOnce();
});
