/*
 * Tests the update client end to end, with real files in a temporary folder and a real HTTP server
 * on the local machine. `publish` writes a signed feed, the client checks and downloads it, and
 * the program's "quit" event puts the downloaded version into use. `installed` then tells which
 * version would run, and `requested` records what was fetched. Some tests replace the server's
 * request listener to send endless, altered or delayed answers.
 */
import {generateKeyPairSync, type KeyObject} from 'node:crypto';
import {EventEmitter, once} from 'node:events';
import {existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync} from 'node:fs';
import {createServer, type RequestListener, type Server} from 'node:http';
import type {AddressInfo} from 'node:net';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {afterEach, beforeEach, expect, test} from 'vitest';
import {writeFeed} from '../../../scripts/release.mjs';
import {FeedUpdateClient} from './FeedUpdateClient.ts';
import {installedProgram, updatesDir} from './installedProgram.ts';

/**
 * A fresh key pair for each run: the private half signs the feeds, and the client gets the public
 * half.
 */
const maker = generateKeyPairSync('ed25519');
const publicKey = maker.publicKey.export({type: 'spki', format: 'der'}).toString('base64');

let folder: string;
let server: Server;
let requested: string[];
/**
 * An emitter, because the tests themselves announce the program's end by emitting "quit".
 */
let program: EventEmitter & {programDir: string; userDataDir: string; version: string; packaged: boolean; quit(): void};
let client: FeedUpdateClient;

function write(root: string, files: Record<string, string>): void {
  for (const [path, content] of Object.entries(files)) {
    // The trailing ".." yields the file's parent, so "dist/main.js" creates "dist".
    mkdirSync(join(folder, root, path, '..'), {recursive: true});
    writeFileSync(join(folder, root, path), content);
  }
}

function publish(version: string, key: KeyObject = maker.privateKey): void {
  // `same.js` equals the installed file, while `main.js` differs with each version. The non-ASCII
  // folder name tests the encoding of paths in URLs.
  write('next', {'dist/main.js': `new ${version}`, 'frontend-dist/same.js': 'same', 'frontend-dist/深/new.js': '新'});
  writeFeed(join(folder, 'next'), version, key, join(folder, 'feed'));
}

const installed = () => installedProgram(program.userDataDir, program.version);

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'workbench-test-'));
  write('program', {'dist/main.js': 'old', 'frontend-dist/same.js': 'same'});
  mkdirSync(join(folder, 'feed'));
  requested = [];
  server = createServer((request, response) => {
    // Paths arrive percent-encoded; decoding makes them match both the files on disk and the
    // expected lists.
    const path = decodeURIComponent(request.url!);
    requested.push(path);
    const file = join(folder, 'feed', path);
    response.statusCode = existsSync(file) ? 200 : 404;
    response.end(existsSync(file) ? readFileSync(file) : '');
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  program = Object.assign(new EventEmitter(), {
    programDir: join(folder, 'program'),
    userDataDir: join(folder, 'user'),
    version: '0.1.5',
    packaged: true,
    quit: () => {},
  });
  client = new FeedUpdateClient(program, publicKey);
  client.autoDownload = client.installOnQuit = true;
  client.feedUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});

afterEach(() => {
  server.close();
  // Closing alone would leave connections that are still busy, such as those of the endless
  // answers, open.
  server.closeAllConnections();
  rmSync(folder, {recursive: true});
});

test('a newer version is fetched as far as it differs, and runs from the next start on', async () => {
  publish('0.2.0');
  // The listener is set before the check, so the event can't be missed.
  const downloaded = once(client, 'downloaded');
  expect(await client.check()).toEqual({version: '0.2.0'});
  expect(await downloaded).toEqual([{version: '0.2.0'}]);
  // Sorted, since the order of the downloads doesn't matter here. `same.js` is missing from the
  // list because it hasn't changed.
  expect(requested.sort()).toEqual(['/0.2.0/dist/main.js', '/0.2.0/frontend-dist/深/new.js', '/release']);
  // A finished download alone changes nothing; the switch happens on "quit".
  expect(installed()).toBeNull();
  program.emit('quit');
  expect(readFileSync(installed()!, 'utf8')).toBe('new 0.2.0');
  // Two steps up from `dist/main.js` is the version's own root, so the unchanged file must be
  // present there although it was never requested.
  expect(readFileSync(join(installed()!, '../../frontend-dist/same.js'), 'utf8')).toBe('same');
});

// The same version, an older one and a name that isn't a version number: all stop after reading
// the release.
test.each(['0.1.5', '0.1.4', 'newest'])('version %s is no update', async version => {
  publish(version);
  expect(await client.check()).toBeNull();
  expect(requested).toEqual(['/release']);
});

test('what somebody else has signed is refused', async () => {
  publish('0.2.0', generateKeyPairSync('ed25519').privateKey);
  await expect(client.check()).rejects.toThrow('更新源没有本程序发布者的有效签名。');
});

test('a server that cannot be reached is named', async () => {
  client.feedUrl = 'http://127.0.0.1:1';
  await expect(client.check()).rejects.toThrow('无法连接更新服务器：http://127.0.0.1:1/release');
});

test.each([
  ['the feed', '/release', 'release'],
  ['a file', '/0.2.0/dist/main.js', '0.2.0/dist/main.js'],
])('%s that never ends is given up as soon as it is too long', async (_what, endless, name) => {
  publish('0.2.0');
  // The normal listener is kept to answer every path except the endless one.
  const [answer] = server.listeners('request') as RequestListener[];
  let sent = 0;
  server.removeAllListeners('request').on('request', (request, response) => {
    if (request.url !== endless) {
      answer(request, response);
      return;
    }
    // `write` returns false once the buffer is full, which ends the loop until "drain" calls it
    // again. When the client hangs up, `destroyed` stops it for good.
    const send = () => {
      while (!response.destroyed && response.write(Buffer.alloc(65_536))) {
        sent += 65_536;
      }
    };
    response.on('drain', send);
    send();
  });
  const failed = once(client, 'error');
  // The two cases fail in different ways: an endless feed rejects the check itself, while an
  // endless file fails after the check has resolved and is reported by the "error" event.
  const error = await client.check().then(
    () => failed,
    reason => reason,
  );
  expect(String(error)).toMatch(new RegExp(`数据过大.*${name}$`));
  // The client must hang up long before this; the bound leaves room for data already buffered on
  // the way.
  expect(sent).toBeLessThan(50e6);
});

test('a file that was changed on its way leaves everything as it was, and the next try completes', async () => {
  publish('0.2.0');
  // "bad 0.2.0" is as long as "new 0.2.0", so the length can't give the change away; the content
  // has to be verified.
  write('feed/0.2.0', {'dist/main.js': 'bad 0.2.0'});
  const [answer] = server.listeners('request') as RequestListener[];
  server.removeAllListeners('request').on('request', (request, response) => {
    // The good file is held back for 100 ms, so the altered one arrives while another download is
    // still running.
    setTimeout(answer, request.url!.endsWith('new.js') ? 100 : 0, request, response);
  });
  const failed = once(client, 'error');
  await client.check();
  expect(String(await failed)).toContain('dist/main.js of version 0.2.0');
  // Nothing of the failed download is still on its way into the folder of the next one.
  expect(existsSync(join(updatesDir(program.userDataDir), '0.2.0.part/frontend-dist/深/new.js'))).toBe(true);
  // Quitting after a failed download must not put the incomplete version into use.
  program.emit('quit');
  expect(installed()).toBeNull();

  // Publishing again restores the altered file, so the same client can complete the same version.
  publish('0.2.0');
  const downloaded = once(client, 'downloaded');
  await client.check();
  await downloaded;
  program.emit('quit');
  expect(installed()).not.toBeNull();
});
