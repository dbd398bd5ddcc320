// A page with a fault for each check of `services/page_audits`.
import {readFile} from 'node:fs/promises';
import {noisePNG} from '../busy/server.mjs';

/**
 * Built once when the module loads, so the random pictures stay the same for as long as the server
 * runs.
 */
const FILES = {
  '/long.css': ['text/css', `/* ${'x'.repeat(800_000)} */`],
  '/picture.png': ['image/png', noisePNG(600, 400)],
  '/icon.png': ['image/png', noisePNG(20, 20)],
  '/robots.txt': ['text/plain', 'User-agent: *\nDisallow tea'],
};

export async function handle(request, response, {origin}) {
  if (request.url === '/') {
    const page = await readFile(new URL('index.html', import.meta.url), 'utf8');
    // The status is an error, but the browser still renders the body as a page.
    response.writeHead(404, {'content-type': 'text/html'}).end(page.replace('{{origin}}', origin));
  } else if (request.url === '/cookie') {
    // Browsers refuse a cookie with SameSite=None that lacks Secure.
    response.writeHead(200, {'set-cookie': 'crumb=1; SameSite=None'}).end();
  } else if (FILES[request.url]) {
    const [type, content] = FILES[request.url];
    response.writeHead(200, {'content-type': type}).end(content);
  }
  // True after any branch above; other addresses are left to the caller.
  return response.headersSent;
}
