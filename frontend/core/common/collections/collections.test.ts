/*
 * Checks the collections through their public methods, with the expected values written out.
 * Segments are coded as short strings, and places in the history are small objects with a mocked
 * `reveal`. Several expectations gather calls in one array, whose elements are evaluated from left
 * to right, so their order is part of the test.
 */
import {describe, expect, it, vi} from 'vitest';
import {Segment, SegmentedRange} from './SegmentedRange.ts';
import {SimpleHistoryManager} from './SimpleHistoryManager.ts';
import {TextDictionary} from './TextDictionary.ts';
import {Trie} from './Trie.ts';

describe('SegmentedRange', () => {
  // Takes and returns segments as 'begin end data', so '0 10 a' covers 0 to 10 with the data a.
  const append = (merge: ConstructorParameters<typeof SegmentedRange<string>>[0], ...segments: string[]) => {
    const range = new SegmentedRange<string>(merge);
    for (const segment of segments) {
      const [begin, end, data] = segment.split(' ');
      range.append(new Segment(Number(begin), Number(end), data));
    }
    return range.segments().map(({begin, end, data}) => `${begin} ${end} ${data}`);
  };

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
    const merge = (a: Segment<string>, b: Segment<string>) => (a.data === b.data && a.end >= b.begin ? a : null);
    // '4 8 a' closes the gap: it overlaps '0 5 a' and touches '8 9 a' at 8, so the three become
    // one. '9 10 b' touches as well but has other data.
    expect(append(merge, '0 5 a', '8 9 a', '4 8 a', '9 10 b')).toEqual(['0 9 a', '9 10 b']);
  });
});

describe('SimpleHistoryManager', () => {
  const place = (name: string, isValid = true) => ({name, valid: () => isValid, reveal: vi.fn()});

  it('keeps its depth and drops the way forward', () => {
    // With a depth of 2, pushing c drops a, which leaves b as the first entry.
    const history = new SimpleHistoryManager(2);
    const [a, b, c, d] = [...'abcd'].map(name => place(name));
    for (const entry of [a, b, c]) {
      history.push(entry);
    }
    // b pushes a while it is being revealed; the history must still have b active and c ahead of
    // it.
    b.reveal.mockImplementation(() => history.push(a));
    expect([history.rollback(), history.active(), history.canRollback(), history.canRollover()]).toEqual([
      true,
      b,
      false,
      true,
    ]);
    history.push(d);
    expect([history.active(), history.rollover(), history.rollback()]).toEqual([d, false, true]);
  });

  it('skips places that are no longer valid, and removes filtered ones', () => {
    const history = new SimpleHistoryManager(9);
    const entries = [place('a'), place('b', false), place('c'), place('d')];
    for (const entry of entries) {
      history.push(entry);
    }
    // Makes c active. b, just before it, is invalid, so the previous valid index is 0, that of a.
    history.rollback();
    expect(history.getPreviousValidIndex()).toBe(0);
    // Removes an entry before the active one, so c must stay active although its index changes.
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
    // The emoji takes two code units, so 'x😀' has length 3; counting it as 2 elements would cut
    // the emoji in half.
    expect([trie.longestPrefix('abd', true), trie.longestPrefix('x😀y', true)]).toEqual(['ab', 'x😀']);
    expect([trie.remove('ab'), trie.remove('ab'), trie.has('abc')]).toEqual([true, false, true]);
    expect([trie.longestPrefix('abd', true), trie.longestPrefix('abd', false)]).toEqual(['a', 'ab']);
    // Frees the nodes of 'b' and 'c' below 'a', and 'bcd' then takes their ids again. The old
    // branch must not show up under 'ab'.
    trie.remove('abc');
    trie.add('bcd');
    expect(trie.words()).toEqual(['a', 'x😀', 'bcd']);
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
    dictionary.removeWord('none');
    expect([dictionary.hasWord('one'), dictionary.wordCount('one'), dictionary.wordsWithPrefix('o')]).toEqual([
      true,
      1,
      ['one'],
    ]);
    // The count goes from 1 to 0 here, so the word must leave the trie too.
    dictionary.removeWord('one');
    expect(dictionary.wordsWithPrefix('')).toEqual([]);
  });
});
