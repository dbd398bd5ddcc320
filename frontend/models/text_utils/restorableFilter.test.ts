/*
 * Checks that filters with a repeated group of variable length become empty, while other filters,
 * plain text included, come back unchanged.
 */
import {expect, test} from 'vitest';
import {restorableFilter} from './restorableFilter.ts';

test.each(['/(a+)+$/', 'url:x -/^(?:\\w|\\d)*;/', '/((?<word>[a-z]+)-)+!/', '/((a?)){30}b/'])('%s is dropped', text => {
  expect(restorableFilter(text)).toBe('');
});

test.each(['', 'fetch (failed)', '/(?:https?|wss?):\\/\\/.+/', '/(\\+1)+ [(a+)]/', '/(?:ab)+(c|d)?/', '/a.*b(c)+/'])(
  '%s is restored',
  text => {
    expect(restorableFilter(text)).toBe(text);
  },
);
