/*
 * Feeds whole replies to the parser and compares the parts it finds, including cut-off
 * suggestions, fenced code and invented observations.
 */
import {expect, test} from 'vitest';
import {parseStylingReply} from './parseStylingReply.ts';

/**
 * Backticks written directly in the template literal below would need escapes.
 */
const fence = '```';

test.each([
  ['', {answer: ''}],
  ['Just so.\n  Indented', {answer: 'Just so.\n  Indented'}],
  ['THOUGHT: why\n\n  because\nACTION\nconst data = 1;\nSTOP', {thought: 'why\nbecause', action: 'const data = 1;'}],
  [
    `TITLE: Look\nACTION\n${fence}js\nconst data = \`a\`;\n${fence}\nSTOP`,
    {title: 'Look', action: 'const data = `a`;'},
  ],
  ['ACTION\nconst data = 1; STOP', {action: 'const data = 1;'}],
  ['ANSWER: a\n\n  b\nSUGGESTIONS: ["c?"]', {answer: 'a\n\n  b', suggestions: ['c?']}],
  ['ANSWER: a\nSUGGESTIONS: ["c?', {answer: 'a'}],
  ['ANSWER: a\nSUGGESTIONS: {"b": "c?"}', {answer: 'a'}],
  ['\nTITLE: t', {answer: '\nTITLE: t'}],
  ['THOUGHT: t\nANSWER: a', {answer: 'a'}],
  ['ANSWER: a\nACTION\nrun()\nSTOP', {action: 'run()'}],
  ['THOUGHT: t\nOBSERVATION: made up', {thought: 't'}],
])('%j', (text, parsed) => {
  // `toEqual` ignores properties that are undefined, so the cases list only the parts that are
  // set.
  expect(parseStylingReply(text)).toEqual(parsed);
});
