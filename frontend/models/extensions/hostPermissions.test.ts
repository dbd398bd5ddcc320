/*
 * Pins down which URLs an extension may touch, from the single pattern up to the registered
 * extension. The first tables cover how a pattern text is parsed, what is refused and what a
 * parsed pattern matches. The later tests combine patterns into a policy of blocked and allowed
 * hosts and apply it to URLs, to blobs and to lists of addresses that describe one frame.
 */
import {expect, test} from 'vitest';
import {HostsPolicy} from './HostsPolicy.ts';
import {HostUrlPattern} from './HostUrlPattern.ts';
import {RegisteredExtension} from './RegisteredExtension.ts';

// The right column shows the normal form: lower case, no dot at the end of the host, and "*" for a
// port that isn't given. The path leaves no trace in it.
test.each([
  ['http://*/*', 'http * *'],
  ['vavezo://*/*', 'vavezo * *'],
  ['HTTPS://*.Example.COM./', 'https *.example.com *'],
  ['*://*.*', '* * *'],
  ['http://a.test:80/*', 'http a.test 80'],
  ['http://a.test:*/*', 'http a.test *'],
  ['https://a.test:8443', 'https a.test 8443'],
  ['<all_urls>', '* * *'],
])('%s is a pattern', (text, fields) => {
  // With `?.` a text that fails to parse shows up as "undefined undefined undefined" in the
  // comparison instead of as a type error.
  const pattern = HostUrlPattern.parse(text);
  expect(`${pattern?.scheme} ${pattern?.host} ${pattern?.port}`).toBe(fields);
});

// Among the refused are a "*" inside a label or after the first one, a path to a certain file, a
// colon without a port, and a port after a scheme of "*".
test.each([
  'a.test',
  'file://*/*',
  'http://a*b.test/*',
  'http://*.a.*/*',
  'http://a.test/index.html',
  'http://a.test:',
  '*://a.test:80/*',
  'vavezo://a.test:80/*',
  'http://',
])('%s is no pattern', text => {
  expect(HostUrlPattern.parse(text)).toBeUndefined();
});

test.each([
  ['<all_urls>', ['file:///a', 'data:text/plain,a'], ['a.test']],
  [
    '*://*.a.test/*',
    ['http://a.test', 'https://b.a.test:8443/x', 'https://A.TEST./'],
    ['ftp://a.test', 'https://ba.test', 'https://a.test.evil.test'],
  ],
  ['http://a.test:80/*', ['http://a.test/'], ['http://a.test:8080/']],
  ['https://a.test:443/*', ['https://a.test/'], ['https://a.test:80/']],
  ['https://a.test:80/*', ['https://a.test:80/'], ['https://a.test/']],
  ['ftp://a.test:21/*', ['ftp://a.test/file'], []],
  ['vavezo-extension://abc/*', ['vavezo-extension://abc/page.html'], ['vavezo-extension://abd/']],
])('%s matches the right URLs', (text, matching, others) => {
  const pattern = HostUrlPattern.parse(text)!;
  // `filter` keeps the order, so one comparison finds both a missed URL and one matched wrongly.
  expect([...matching, ...others].filter(url => pattern.matchesUrl(url))).toEqual(matching);
});

test('An allowed host is an exception to the blocked ones, and nothing more', () => {
  const policy = HostsPolicy.create({
    runtimeBlockedHosts: ['*://*.bank.test/*'],
    runtimeAllowedHosts: ['*://help.bank.test/*'],
  })!;
  const urls = ['https://help.bank.test/', 'https://bank.test/', 'https://my.bank.test/', 'https://shop.test/', ''];
  // The help host passes although the blocked pattern covers it. The shop is on neither list and
  // passes too, so allowed hosts don't turn the policy into a list of the only permitted ones.
  expect(urls.filter(url => policy.isAllowedOnURL(url))).toEqual(['https://help.bank.test/', 'https://shop.test/']);
  const extension = new RegisteredExtension('Stock', policy, false);
  const blobs = ['blob:https://bank.test/1', 'blob:https://shop.test/1', 'blob:null/1'];
  // A blob is judged by the origin inside its URL, and "null" names none that could be checked.
  expect(blobs.filter(url => extension.isAllowedOnTarget(url))).toEqual(['blob:https://shop.test/1']);
  expect(HostsPolicy.create()!.isAllowedOnURL()).toBe(true);
  // One text that is no pattern makes the whole policy fail, so a mistyped blocked host isn't
  // silently dropped.
  expect(HostsPolicy.create({runtimeBlockedHosts: ['*://bank.test/*', 'bank.test']})).toBeUndefined();
});

test.each([
  ['a frame with a document of its parent', ['about:srcdoc', 'https://bank.test'], [false, true]],
  [
    "an extension's own context in such a frame",
    ['vavezo-extension://a', 'about:srcdoc', 'https://bank.test'],
    [false, true],
  ],
  ['the same on an allowed page', ['about:srcdoc', 'https://shop.test'], [true, true]],
  ['a sandboxed frame of an allowed page', ['https://shop.test/a', '://'], [true, true]],
  ['a sandboxed document of unknown owner', ['about:srcdoc', '://'], [false, true]],
  ['data of unknown owner', ['data:text/html,a'], [false, true]],
  ['the inspector', ['rorezuvu://inspector/'], [false, false]],
])('All addresses of %s count', (_what, addresses, expected) => {
  // The first extension blocks one host and the second none; the expected pairs are in this order.
  // Where the owner is unknown, only the one with a blocked host is refused. The inspector's own
  // address is refused to both.
  const extensions = [['*://bank.test/*'], []].map(
    runtimeBlockedHosts => new RegisteredExtension('Stock', HostsPolicy.create({runtimeBlockedHosts})!, false),
  );
  expect(extensions.map(extension => extension.isAllowedOnAddresses(addresses))).toEqual(expected);
});
