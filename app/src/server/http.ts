import {open} from 'node:fs/promises';
import type {IncomingMessage, ServerResponse} from 'node:http';
import {extname, resolve, sep} from 'node:path';
import {pipeline} from 'node:stream/promises';
import {toString as toQrCode} from 'qrcode';
import {isLoopbackName, isLoopbackPeer} from './addresses.ts';
import {textOf} from './json/values.ts';
import type {RorEzuvuServer} from './RorEzuvuServer.ts';
import {rememberLast} from './rememberLast.ts';

const PAGE = 'rn_keldra.html';
const FILES = '/rorezuvu/';

const fileTypes = new Map([
  ['.html', 'text/html'],
  ['.js', 'text/javascript'],
  ['.css', 'text/css'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.woff2', 'font/woff2'],
]);

const drawCode = rememberLast(text => toQrCode(text, {type: 'svg', margin: 1}));

/** The path of a request as it was sent. Proxies send a whole URL instead. */
export function pathOf(request: IncomingMessage): string {
  return /^(?:https?:\/\/[^/?#]*)?([^?#]*)/i.exec(request.url ?? '')![1];
}

export function queryOf(request: IncomingMessage): URLSearchParams {
  return new URLSearchParams(/\?([^#]*)/.exec(request.url ?? '')?.[1]);
}

/** Answers one plain request. No route changes the server's state. */
export async function handleHttp(
  server: RorEzuvuServer,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  // A foreign page that shows the inspector in a frame would also show the pairing token. The program's own windows use
  // another server.
  response.setHeader('Content-Security-Policy', "frame-ancestors 'none'");
  const path = pathOf(request);
  const json = (value: unknown, status = 200) => reply(response, status, JSON.stringify(value));
  switch (path) {
    case '/health':
      return json({ok: true});
    case '/state': {
      const isSecret = mayKnowToken(request);
      return reply(response, 200, server.getStateText(isSecret), undefined, isSecret && server.requirePairing);
    }
    case '/pairing.svg': {
      const payload = server.getPairingPayload();
      if (!mayKnowToken(request)) {
        payload.token = '';
      }
      const image = await drawCode(JSON.stringify(payload));
      return reply(response, 200, image, 'image/svg+xml', payload.token !== '');
    }
    case '/json':
    case '/json/list':
      return json(discover(server, request.headers.host ?? ''));
    case '/json/version':
      return json({Browser: 'Tavrin Cloud RorEzuvu/0.1', 'Protocol-Version': '1.3'});
  }
  if (server.frontendDir !== undefined) {
    if (path === `/${PAGE}`) {
      // Target discovery (`/json`) announces this address, but the page's files are in another folder.
      response.writeHead(302, {
        Location: `${FILES}${PAGE}${request.url!.slice(request.url!.indexOf(path) + path.length)}`,
      });
      response.end();
      return;
    }
    if (path.startsWith(FILES) && (await sendFile(server.frontendDir, path.slice(FILES.length), request, response))) {
      return;
    }
  }
  json({error: 'Not found'}, 404);
}

function reply(
  response: ServerResponse,
  status: number,
  body: string | Buffer,
  type = 'application/json; charset=utf-8',
  secret = false,
): void {
  const access = secret
    ? {'Cross-Origin-Resource-Policy': 'same-origin', 'Cache-Control': 'no-store'}
    : {'Access-Control-Allow-Origin': '*'};
  response.writeHead(status, {'Content-Type': type, ...access});
  response.end(body);
}

/**
 * Only programs on this machine may read the pairing token. The `Host` header is checked too, because a web page can
 * point its own host name at the loopback address.
 */
function mayKnowToken({socket, headers}: IncomingMessage): boolean {
  return isLoopbackPeer(socket.remoteAddress) && isLoopbackName((headers.host ?? '').replace(/:\d*$/, ''));
}

function discover(server: RorEzuvuServer, host: string): object[] {
  return [...server.runtimes.values()].map(({runtime: {runtimeId, appName, platform, deviceName}}) => {
    const address = `${host}/cdp/${encodeURIComponent(runtimeId)}`;
    return {
      id: runtimeId,
      type: 'node',
      title: appName,
      description: textOf(platform) + (textOf(deviceName) && ` · ${textOf(deviceName)}`),
      webSocketDebuggerUrl: `ws://${address}`,
      rorezuvuFrontendUrl: `/${PAGE}?ws=${address}`,
    };
  });
}

/** Sends a file of the folder. Returns false, with nothing sent, if the folder has no such file. */
export async function sendFile(
  folder: string,
  encodedPath: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<boolean> {
  const path = pathInside(resolve(folder), encodedPath);
  const file = path && (await open(path).catch(() => undefined));
  if (!file) {
    return false;
  }
  try {
    const stats = await file.stat();
    if (!stats.isFile()) {
      return false;
    }
    response.writeHead(200, {
      'Content-Type': fileTypes.get(extname(path)) ?? 'application/octet-stream',
      'Content-Length': stats.size,
      'Access-Control-Allow-Origin': '*',
      // Names of built files change with their content, so they can be cached for ever.
      'Cache-Control': encodedPath.includes('assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    });
    if (request.method === 'HEAD') {
      response.end();
    } else {
      // Also ends when the client closes the connection.
      await pipeline(file.createReadStream({autoClose: false}), response);
    }
    return true;
  } finally {
    await file.close();
  }
}

/** The path of a file below the folder; undefined if it leads elsewhere or isn't valid. */
function pathInside(root: string, encodedPath: string): string | undefined {
  try {
    const path = resolve(root, decodeURIComponent(encodedPath) || PAGE);
    return path.startsWith(root + sep) ? path : undefined;
  } catch {
    return undefined;
  }
}
