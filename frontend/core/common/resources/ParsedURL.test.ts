/*
 * Checks how URL text is taken apart, completed and converted to and from platform paths, mostly
 * with tables of cases. The first tables look at parsed instances, the later ones at static
 * functions that work on text alone. Many rows pin down that parts stay as written, which sets
 * this class apart from the platform's `URL`.
 */
import {describe, expect, it} from 'vitest';
import {ParsedURL} from './ParsedURL.ts';

describe('ParsedURL', () => {
  it.each([
    ['http://user:pw@Host.com:8081/a/b/c.js?x=/1#f', 'http', 'Host.com', '8081', '/a/b', 'c.js', 'x=/1', 'f', 'c.js'],
    ['https://host', 'https', 'host', '', '', '', '', '', 'host/'],
    ['http://[::1]:8097/a.js', 'http', '[::1]', '8097', '', 'a.js', '', '', 'a.js'],
    ['file:///C:/a%20b/c.js', 'file', '', '', '/C:/a%20b', 'c.js', '', '', 'c.js'],
    ['debugger:///VM42 main', 'debugger', '', '', '', 'VM42 main', '', '', 'VM42 main'],
    ['webpack://app/./src/a.ts?4f2b', 'webpack', 'app', '', '/./src', 'a.ts', '4f2b', '', 'a.ts'],
    ['about:blank', 'about', '', '', '', 'blank', '', '', 'about:blank'],
    [
      'data:text/plain;base64,aGVsbG8gd29ybGQ=',
      'data',
      '',
      '',
      '',
      'text/plain;base64,aGVsbG8gd29ybGQ=',
      '',
      '',
      'data:text/…gd29ybGQ=',
    ],
    ['blob:http://host:1/3f-9a', 'blob', 'host', '1', '', '3f-9a', '', '', 'blob:http://host:1/3f-9a'],
  ])('takes %s apart', (url, scheme, host, port, folder, name, query, fragment, displayName) => {
    const parsed = ParsedURL.fromString(url)!;
    expect([parsed.scheme, parsed.host, parsed.port, parsed.folderPathComponents]).toEqual([
      scheme,
      host,
      port,
      folder,
    ]);
    expect([parsed.lastPathComponent, parsed.queryParams, parsed.fragment]).toEqual([name, query, fragment]);
    expect(parsed.displayName).toBe(displayName);
  });

  it.each(['', 'main.js', '/usr/lib/a.js', 'C:\\work\\a.js', 'C://work', 'main.js:12', '<anonymous>', 'native'])(
    'takes "%s" for no URL',
    text => {
      expect(ParsedURL.fromString(text)).toBeNull();
      expect(new ParsedURL(text)).toMatchObject({isValid: false, scheme: '', path: text});
      expect(ParsedURL.extractOrigin(text)).toBe('');
    },
  );

  // User and password are left out, and a blob URL has the origin of the URL it contains.
  it.each([
    ['http://u:p@host:8081/a', 'http://host:8081'],
    ['file:///a', 'file://'],
    ['blob:https://host/1', 'https://host'],
    ['data:,a', 'data:'],
  ])('finds the origin of %s', (url, origin) => expect(ParsedURL.extractOrigin(url)).toBe(origin));

  // The platform's parser ignores the leading space and the line break and lower-cases the scheme,
  // so the first row does count as "javascript:". "main.js" can't be parsed without a base and
  // matches nothing.
  it.each([
    [' java\nscript:alert(1)', 'javascript:', true],
    ['HTTP://host', 'http:', true],
    ['http://host', 'https:', false],
    ['main.js', 'http:', false],
    [undefined, 'http:', false],
  ])('asks %j for the scheme %s', (url, scheme, expected) => expect(ParsedURL.schemeIs(url, scheme)).toBe(expected));

  it.each([
    ['http://host/a/b.js', 'c.js.map', 'http://host/a/c.js.map'],
    ['http://host/a/b.js?q', '../c d.js', 'http://host/c%20d.js'],
    ['http://host/a/b.js', '//other/c', 'http://other/c'],
    ['webpack:///src/a.js', 'b.js', 'webpack:///src/b.js'],
    ['http://host/a', 'data:application/json,{}', 'data:application/json,{}'],
    ['http://host/a', 'https://Other/../x', 'https://Other/../x'],
    ['', 'a.js', null],
    ['data:,x', 'a.js', null],
  ])('completes, from %s, %s', (base, href, url) => expect(ParsedURL.completeURL(base, href)).toBe(url));

  // Written positions count from 1 and results from 0, so 12:5 gives 11 and 4, while 0:0 is held
  // at 0. The WebAssembly offset is hexadecimal and not reduced: 0x1f is column 31.
  it.each([
    ['http://host:8081/a.js:12:5', 'http://host:8081/a.js', 11, 4],
    ['http://host:8081/a.js:12', 'http://host:8081/a.js', 11, undefined],
    ['http://host:8081', 'http://host:8081', undefined, undefined],
    ['a.js:0:0', 'a.js', 0, 0],
    ['a.js', 'a.js', undefined, undefined],
    ['wasm://wasm/ab:wasm-function[3]:0x1f', 'wasm://wasm/ab:wasm-function[3]', 0, 31],
  ])('splits the position off %s', (text, url, lineNumber, columnNumber) => {
    expect(ParsedURL.splitLineAndColumn(text)).toEqual({url, lineNumber, columnNumber});
  });

  it('drops the function of a WebAssembly location', () => {
    for (const suffix of [':wasm-function[3]', ':wasm-function[3]:0x1f']) {
      expect(ParsedURL.removeWasmFunctionInfoFromURL(`wasm://wasm/ab${suffix}`)).toBe('wasm://wasm/ab');
    }
  });

  // Query and fragment are cut off first, so the dots in "1.css" and "y.z" don't matter, nor does
  // the dot in the folder "a.b".
  it.each([
    ['http://h/a/b.min.js?x=1.css#y.z', 'b.min.js', 'js'],
    ['/a.b/c', 'c', ''],
    ['h/a.js%3Fv=1', 'a.js%3Fv=1', 'js'],
    ['http://h/', '', ''],
  ])('names the file of %s', (url, name, extension) => {
    expect([ParsedURL.extractName(url), ParsedURL.extractExtension(url)]).toEqual([name, extension]);
  });

  // A percent sign must itself be encoded, or the way back would decode it wrongly. A backslash is
  // an ordinary character in the third row, but a separator in the Windows paths. For a network
  // path the server becomes the URL's host, and the way back restores the two leading backslashes.
  it.each([
    ['/tmp/a b/100%#1?.ts', 'file:///tmp/a%20b/100%25%231%3F.ts', false],
    ['/tmp/[id]/汉字 (1).ts', 'file:///tmp/[id]/%E6%B1%89%E5%AD%97%20(1).ts', false],
    ['/tmp/back\\slash', 'file:///tmp/back%5Cslash', false],
    ['C:\\work\\a b.js', 'file:///C:/work/a%20b.js', true],
    ['\\\\server\\share\\a.js', 'file://server/share/a.js', true],
  ])('turns the path %s into a URL and back', (path, url, isWindows) => {
    expect(ParsedURL.rawPathToUrlString(path)).toBe(url);
    expect(ParsedURL.urlToRawPathString(url, isWindows)).toBe(path);
  });

  it('handles invalid encodings', () => {
    // Each run of encoded bytes is decoded separately, so the incomplete "%E6" stays as it is
    // while "%20" still becomes a space.
    expect(ParsedURL.encodedPathToRawPathString('100%/%E6%zz/%20')).toBe('100%/%E6%zz/ ');
    // A lone surrogate would make `encodeURIComponent` throw; it is replaced by U+FFFD first,
    // whose UTF-8 bytes appear here.
    expect(ParsedURL.rawPathToEncodedPathString('a\uD800')).toBe('a%EF%BF%BD');
  });

  it('resolves names against URLs without letting them end the path', () => {
    // Left as it is, the "#" would start a fragment and the URL would end in "/c".
    expect(ParsedURL.relativePathToUrlString('c#1?.js', 'file:///a/b.js')).toBe('file:///a/c%231%3F.js');
    expect(ParsedURL.urlFromParentUrlAndName('file:///a', '50%.js')).toBe('file:///a/50%25.js');
    expect(ParsedURL.encodedFromParentPathAndName('/a', 'b c')).toBe('/a/b%20c');
  });
});
