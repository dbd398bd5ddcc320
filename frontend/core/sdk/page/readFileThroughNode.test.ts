/*
 * Reads files through real Node processes and checks both the results and that the running program
 * notices nothing. The programs are prepared with `evaluate` to record what a read would disturb:
 * described errors, opened paths or wrong results.
 */
import {execFileSync} from 'node:child_process';
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {readFileThroughNode} from './readFileThroughNode.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

test('reads regular files only, and runs no code of the program if one is missing', async () => {
  const {target, node} = await attachToNode({'main.js': '', 'größe 100% #1.map': 'täxt'});
  // Node calls `prepareStackTrace` to describe an error's stack, so the counter shows whether a
  // failed read ran this code of the program.
  await node.evaluate('globalThis.described = 0; Error.prepareStackTrace = () => described++; 0');
  execFileSync('mkfifo', [`${node.folder}/pipe`]);
  const read = (name: string) => readFileThroughNode(target, new URL(name, node.url).href);
  expect(await read('gr%C3%B6%C3%9Fe%20100%25%20%231.map')).toBe('täxt');
  // The pipe has no writer and `/dev/zero` never ends, so reading either like a file would hang.
  // The last name resolves to a URL with a host, which is refused before the process is asked.
  for (const name of ['missing.map', 'pipe', '.', '/dev/zero', `//other.example${node.folder}/main.js`]) {
    expect(await read(name), name).toBeNull();
  }
  expect(await node.evaluate('described')).toBe(0);
});

test('on Windows, only opens paths with a drive letter', async () => {
  const {target, node} = await attachToNode('');
  // The replaced `openSync` notes the path and throws, so this works on any system without such
  // files.
  await node.evaluate(`globalThis.opened = []; Object.defineProperty(process, 'platform', {value: 'win32'});
    process.getBuiltinModule('fs').openSync = path => { opened.push(path); throw 0; }; 0`);
  for (const url of ['file:///C:/a%20b/c.map', 'file:////host/share/c.map', 'file:///%5Chost%5Cshare%5Cc.map']) {
    await readFileThroughNode(target, url);
  }
  // `/C:/a%20b/c.map` is decoded and loses its leading slash. The other two URLs would lead to a
  // share on `host`.
  expect(await node.evaluate('opened.filter(Boolean)')).toEqual(['C:/a b/c.map']);
});

test('does not change what the program finds out at the same time', async () => {
  // Each look is repeated in busy loops of 50 ms, so that reads often interrupt one halfway. A
  // result that differs from the undisturbed one in `right` is collected.
  const program = `const fs = require('node:fs');
    fs.symlinkSync(__dirname, 'link');
    const looks = [() => fs.statSync(__dirname).size, () => fs.realpathSync('link'), () => new URL('http://a.example').host];
    const right = looks.map(look => look());
    globalThis.wrong = [];
    setInterval(() => {
      for (const end = Date.now() + 50; Date.now() < end; ) {
        wrong.push(...looks.map(look => look()).filter((found, index) => found !== right[index]));
      }
    });`;
  // Optimized code has fewer places where the inspector can interrupt it.
  const {target, node} = await attachToNode(program, {waits: false, args: ['--no-opt']});
  await vi.waitUntil(() => node.evaluate('globalThis.wrong'));
  const readOften = async () => {
    for (let count = 0; count < 40; count++) {
      await readFileThroughNode(target, node.url);
    }
  };
  // Makes 2000 reads, 50 at a time.
  await Promise.all(Array.from({length: 50}, readOften));
  expect(await node.evaluate('wrong')).toEqual([]);
});
