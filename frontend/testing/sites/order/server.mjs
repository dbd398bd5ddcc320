// With the cookie "slow" the site takes its time for every page. Forms are thanked for on a page of their own.
import {setTimeout as delay} from 'node:timers/promises';

export async function handle({headers, method, url}, response) {
  const target = method === 'POST' ? '/thanks.html' : {'/latest.js': '/2.js'}[url];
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
