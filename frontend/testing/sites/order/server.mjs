// With the cookie "slow" the site takes its time for every page, and with "left" there is only the page that thanks for a
// form.
import {setTimeout as delay} from 'node:timers/promises';

export async function handle({headers, method, url}, response) {
  const isThanked = method === 'POST' || (headers.cookie?.includes('left') && url === '/');
  const target = isThanked ? '/thanks.html?caf\xe9' : {'/latest.js': '/2.js'}[url];
  if (target) {
    response.writeHead(303, {location: target}).end();
    return true;
  }
  if (url === '/2.js') {
    response.writeHead(200, {'content-type': 'text/javascript'}).end('cups = 2;');
    return true;
  }
  if (headers.cookie?.includes('slow') && /\.html|\/$/.test(url.replace(/\?.*/, ''))) {
    await delay(700);
  }
  return false;
}
