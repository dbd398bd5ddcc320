// With the cookie "slow" the site takes its time for every page.
import {setTimeout as delay} from 'node:timers/promises';

export async function handle({headers, url}) {
  if (headers.cookie?.includes('slow') && /\.html|\/$/.test(url.replace(/\?.*/, ''))) {
    await delay(700);
  }
  return false;
}
