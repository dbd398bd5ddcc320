import {once} from 'node:events';
import {existsSync} from 'node:fs';
import {readFile} from 'node:fs/promises';
import {createServer} from 'node:http';
import {extname, join, resolve} from 'node:path';
import {fileURLToPath, pathToFileURL} from 'node:url';

const SITES = fileURLToPath(new URL('../sites', import.meta.url));

/** @type {Partial<Record<string, string>>} */
const TEXT_TYPES = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.map': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain',
};
/** @type {Partial<Record<string, string>>} */
const BINARY_TYPES = {'.png': 'image/png', '.wasm': 'application/wasm', '.webm': 'video/webm', '.wav': 'audio/wav'};

/**
 * A folder of `testing/sites` by its name, any other folder by its absolute path, or texts by their file names. Bytes are
 * served unchanged, in no particular charset.
 * @typedef {string | Record<string, string | Uint8Array>} Site
 */

/**
 * Serves a site at the root of two origins. They count as different sites, so a frame from the other one gets a process
 * and a target of its own. In text files `{{origin}}` and `{{otherOrigin}}` stand for them. What is below `private/` isn't
 * shared with other origins.
 *
 * A site's `server.mjs` may export `handle(request, response, origins)`, which returns true for the requests that it
 * answers, and `upgrade(request, socket, head)`.
 * @param {Site} site
 */
export async function serveSite(site) {
  const folder = typeof site === 'string' ? resolve(SITES, site) : null;
  if (folder && !existsSync(folder)) {
    throw new Error(`There is no site ${folder}`);
  }
  const texts = new Map(typeof site === 'string' ? [] : Object.entries(site));
  const script = folder && join(folder, 'server.mjs');
  const own = script && existsSync(script) ? await import(/* @vite-ignore */ pathToFileURL(script).href) : {};

  /** @type {import('node:http').RequestListener} */
  const answer = async (request, response) => {
    if (await own.handle?.(request, response, origins)) {
      return;
    }
    const name = new URL(request.url ?? '', origins.origin).pathname.replace(/\/$/, '/index.html').slice(1);
    const content = texts.get(name) ?? (folder && (await readFile(join(folder, name)).catch(() => null)));
    if (content === null) {
      // The browser asks for an icon unbidden, and would log its absence.
      response.writeHead(name === 'favicon.ico' ? 204 : 404).end();
      return;
    }
    const textType = TEXT_TYPES[extname(name)];
    if (!name.startsWith('private/')) {
      response.setHeader('Access-Control-Allow-Origin', '*');
    }
    if (textType && !(texts.get(name) instanceof Uint8Array)) {
      response.setHeader('Content-Type', `${textType}; charset=utf-8`);
      response.end(
        String(content).replaceAll('{{origin}}', origins.origin).replaceAll('{{otherOrigin}}', origins.otherOrigin),
      );
    } else {
      response.setHeader('Content-Type', textType ?? BINARY_TYPES[extname(name)] ?? 'application/octet-stream');
      response.end(content);
    }
  };

  const servers = [createServer(answer), createServer(answer)];
  const [port, otherPort] = await Promise.all(
    servers.map(async server => {
      if (own.upgrade) {
        server.on('upgrade', own.upgrade);
      }
      await once(server.listen(0, '127.0.0.1'), 'listening');
      return /** @type {import('node:net').AddressInfo} */ (server.address()).port;
    }),
  );
  const origins = {origin: `http://127.0.0.1:${port}`, otherOrigin: `http://localhost:${otherPort}`};
  return {
    ...origins,
    /** From now on the file has this text. */
    setFile(/** @type {string} */ name, /** @type {string} */ text) {
      texts.set(name, text);
    },
    stop() {
      for (const server of servers) {
        server.close();
        server.closeAllConnections();
      }
    },
  };
}
