/*
 * Follows URLs to their place in the overrides folder and back to the interception pattern, then
 * checks the header rules that build on the same path encoding. The path functions are pure apart
 * from asking for the platform, which is why that module is mocked.
 */
import {afterEach, expect, test, vi} from 'vitest';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as Platform from '#core/host/Platform.ts';
import {compileHeaderOverrides, mergeHeaders, parseHeaderOverrides} from './headerOverrides.ts';
import {flatPathOfURL, localPathOfURL, patternOfStoredFile, readableNameOf, storedNameOf} from './overridePaths.ts';

vi.mock('#core/host/Platform.ts', {spy: true});
// Keeps the simulated platform and the counted console calls from reaching the next case.
afterEach(() => vi.resetAllMocks());

const FOLDER = 'file:///overrides';

// The folder's URL has 17 characters. With 181 times "x" the path has 183, which makes exactly the
// allowed 200; the last case makes 201 and gets a hashed name. A hash can't be turned back into a
// URL, so its pattern covers the whole host.
test.each([
  ['https://h/app/logo.png#x', 'h/app/logo.png', 'http?://h/app/logo.png'],
  ['http://h:81/docs/', 'h:81/docs/index.html', 'http?://h:81/docs/index.html'],
  ['http://h/docs/?a=/b*', 'h/docs/?a=%2Fb%2A', 'http?://h/docs/?a=/b*'],
  ['http://h/a%20b', 'h/a%2520b', 'http?://h/a%20b'],
  ['file:///a/b.js', 'file:/a/b.js', 'file:///a/b.js'],
  [`http://h/${'x'.repeat(181)}`, `h/${'x'.repeat(181)}`, `http?://h/${'x'.repeat(181)}`],
  [`http://h/${'x'.repeat(179)}.js`, expect.stringMatching(/^h\/longurls\/x{10}-[\da-f]+\.js$/), 'http?://h/*'],
])('%s is stored and found again', (url, path, pattern) => {
  const local = localPathOfURL(url, FOLDER);
  expect(local).toEqual(path);
  // Encoding the disk path gives the third form, of which two levels are then removed: h/a%2520b
  // becomes h/a%252520b, then h/a%20b.
  expect(patternOfStoredFile(ParsedURL.rawPathToEncodedPathString(local).split('/'))).toBe(pattern);
});

// In the first case "u" becomes %75 and the slash after "users" %2F, so one file name holds the
// whole path. The third has no letter to escape, but its dots are escaped anyway.
test.each([
  ['http://h:81/users/1?a=/b', 'h:81/%75sers%2F1?a=%2Fb', 'http?://h:81/users/1?a=/b'],
  ['https://h/%E7%94%A8/', 'h/%25%457%2594%25A8%2Findex.html', 'http?://h/%E7%94%A8/index.html'],
  ['http://h/..', 'h/%2E%2E', 'http?://h/..'],
  ['file:///a/b.js', 'file:/%61%2Fb.js', 'file:///a/b.js'],
])('%s has a second place that needs no folder', (url, path, pattern) => {
  const local = flatPathOfURL(url);
  expect(local).toBe(path);
  expect(patternOfStoredFile(ParsedURL.rawPathToEncodedPathString(local).split('/'))).toBe(pattern);
});

test('a stored name reads as in the address bar, and is made from what the user types', () => {
  const stored = localPathOfURL('http://h/my%20app/%E9%A1%B5.js?a=/b', FOLDER).split('/');
  expect(stored.map(readableNameOf)).toEqual(['h', 'my app', '页.js?a=/b']);
  // A typed space and a typed %20 give the same stored name, my%2520app.
  expect(['my app', 'my%20app', '页.js?a=/b'].map(storedNameOf)).toEqual([stored[1], stored[1], stored[2]]);
});

test.each([false, true])('no address leads out of the folder (Windows: %s)', isWindows => {
  vi.mocked(Platform.isWin).mockReturnValue(isWindows);
  // The lone surrogate would make encodeURI throw if it weren't replaced first.
  const addresses = ['http://h/../../x', 'x:/./..', 'http://h/..\\..\\x', 'http://h/%2e%2e%2fx', 'http://../\ud83d'];
  // This one is too long and takes the hashed branch, which still puts the host in front.
  for (const url of [...addresses, `http://../${'y'.repeat(200)}.\\..\\x`]) {
    const names = localPathOfURL(url, FOLDER).split(/[/\\]/);
    // The pattern finds empty names, "." and "..".
    expect(names.filter(name => /^\.{0,2}$/.test(name))).toEqual([]);
  }
  expect(localPathOfURL('http://h:1/NUL.txt/a.', FOLDER)).toBe(
    isWindows ? 'h%3A1/%4E%55%4C%2Etxt/a%2E' : 'h:1/NUL.txt/a.',
  );
});

// A "*" also spans slashes, and "index_html" shows that the dot is taken literally. The rule for
// the long URL intercepts the whole host, but its expression accepts only the one stored name.
test.each([
  ['h/api/.headers', '*', ['http?://h/api/*'], ['h/api/a/b'], 'h/other'],
  ['h/.headers', 'index.html', ['http?://h/index.html', 'http?://h/'], ['h/', 'h/index.html'], 'h/index_html'],
  ['h/.headers', 'a%2520b', ['http?://h/a%20b'], ['h/a%20b'], 'h/a'],
  ['.headers', '*.js', ['http?://*.js', 'file:///*.js'], ['h/a.js', 'file:/a.js'], 'h/a.css'],
  ['h/longurls/.headers', 'x-1.js', ['http?://h/*'], ['h/longurls/x-1.js'], 'h/x-1.js'],
])('a rule in %s for %s', (file, applyTo, patterns, matches, other) => {
  const {headerPatterns, overridesWithRegex} = compileHeaderOverrides(file.split('/'), [{applyTo, headers: []}]);
  expect([...headerPatterns]).toEqual(patterns);
  const applies = (path: string) => overridesWithRegex.some(({applyToRegex}) => applyToRegex.test(path));
  expect([...matches, other].filter(applies)).toEqual(matches);
});

test('overrides replace headers by name and cookies by their own name', () => {
  const headers = (...lines: string[]) => lines.map(line => ({name: line.split(' ')[0], value: line.split(' ')[1]}));
  // Both values of "a" give way to the override, while cookie "b" stays because only "a" is
  // overridden.
  expect(
    mergeHeaders(headers('A 1', 'B 2', 'a 3', 'Set-Cookie a=0', 'Set-Cookie b=2'), headers('a 4', 'set-cookie a=1')),
  ).toEqual(headers('a 4', 'b 2', 'set-cookie a=1', 'set-cookie b=2'));
});

// The first three are valid JSON of the wrong shape; the last fails in the parser.
test.each(['{}', '[null]', '[{"applyTo": "*", "headers": [{"name": 1}]}]', '['])('%s is no header file', text => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  expect(parseHeaderOverrides(text, 'file')).toBe(null);
  expect(error).toHaveBeenCalledOnce();
});
