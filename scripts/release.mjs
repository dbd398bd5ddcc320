// Writes an update feed for what `npm run build` has made: node scripts/release.mjs KEY.pem FOLDER
// The key is the Ed25519 private key whose public half is built into the program.
import {createHash, createPrivateKey, sign} from 'node:crypto';
import {cpSync, readdirSync, readFileSync, writeFileSync} from 'node:fs';
import {join, sep} from 'node:path';
import {fileURLToPath} from 'node:url';

/** The page for test scripts, which no user opens. */
const HARNESS = /^frontend-dist.(harness|integration_test_runner)\b/;

/**
 * Puts the program's files into the feed's folder and describes them in its signed file `release`.
 * @param {string} program
 * @param {string} version
 * @param {import('node:crypto').KeyObject} key
 * @param {string} feed
 */
export function writeFeed(program, version, key, feed) {
  const files = ['dist', 'frontend-dist']
    .flatMap(folder =>
      readdirSync(join(program, folder), {recursive: true, withFileTypes: true})
        .filter(entry => entry.isFile())
        .map(entry => join(entry.parentPath, entry.name).slice(program.length + 1)),
    )
    .filter(path => !HARNESS.test(path));
  const described = files.map(path => {
    const content = readFileSync(join(program, path));
    const sha512 = createHash('sha512').update(content).digest('hex');
    return [path.split(sep).join('/'), {size: content.length, sha512}];
  });
  for (const path of files) {
    cpSync(join(program, path), join(feed, version, path));
  }
  const text = JSON.stringify({version, files: Object.fromEntries(described)});
  writeFileSync(join(feed, 'release'), `${sign(null, Buffer.from(text), key).toString('base64')}\n${text}`);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const [, , key, feed] = process.argv;
  const root = fileURLToPath(new URL('..', import.meta.url));
  const {version} = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  writeFeed(join(root, 'app'), version, createPrivateKey(readFileSync(key)), feed);
}
