/*
 * Tries both exported functions of robotsTxt.ts on small files: which rule blocks an address, and
 * which lines are reported.
 */
import {expect, test} from 'vitest';
import {findDisallowingRule, findInvalidLines} from './robotsTxt.ts';

// Null as the last value means that the page may be visited.
test.each([
  ['User-agent: *\nDisallow: /shop', '/shop/a', 'Disallow: /shop'],
  ['User-agent: *\nDisallow: /shop\nAllow: /shop/open', '/shop/open/a', null],
  ['User-agent: other\nDisallow: /', '/', null],
  ['User-agent: other\nUser-agent: *\nDisallow: /', '/', 'Disallow: /'],
  ['User-agent: *\nDisallow:', '/', null],
  ['User-agent: *\nDisallow: /*.pdf$ # print', '/a/b.pdf', 'Disallow: /*.pdf$'],
  ['User-agent: *\nDisallow: /*.pdf$', '/a.pdf?page=2', null],
  ['User-agent: *\nDisallow: /*?sort=', '/list?sort=price', 'Disallow: /*?sort='],
])('%j has the rule for %s', (file, path, rule) => {
  expect(findDisallowingRule(file, new URL(path, 'https://a.test'))).toBe(rule);
});

test('names the lines that crawlers pass over', () => {
  const file = 'Disallow: /early\n\nUser-agent: *\nDisallow: late\n<html>\nSitemap: /map.xml\nAllow: /ok # fine';
  expect(findInvalidLines(file).map(({number}) => number)).toEqual([1, 4, 5, 6]);
});
