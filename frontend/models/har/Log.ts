/*
 * Turns network requests into the plain object of a HAR log. Entries are built concurrently but
 * stay in the order of the requests, so callers can match the two by index, while the pages are
 * gathered from the page loads of the same requests, one for each id.
 */
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {PageLoad} from '#models/logs/PageLoad.ts';
import {type BuildOptions, Entry, pseudoWallTime, toMicroseconds} from './Entry.ts';

/** Creates HAR 1.2 logs without the text of the bodies. */
export class Log {
  static readonly pseudoWallTime = pseudoWallTime;

  static async build(requests: readonly NetworkRequest[], options: BuildOptions) {
    return {
      version: '1.2',
      creator: {name: 'DodUvizaduda', version: /AppleWebKit\/([^ ]+)/.exec(navigator.userAgent)?.[1] ?? 'n/a'},
      pages: buildPages(requests),
      entries: await Promise.all(requests.map(request => Entry.build(request, options))),
    };
  }
}

function buildPages(requests: readonly NetworkRequest[]) {
  const pages = new Map<number, ReturnType<typeof buildPage>>();
  for (const request of requests) {
    const pageLoad = PageLoad.forRequest(request);
    if (pageLoad && !pages.has(pageLoad.id)) {
      pages.set(pageLoad.id, buildPage(pageLoad));
    }
  }
  return [...pages.values()];
}

function buildPage({id, url, startTime, contentLoadTime, loadTime, mainRequest}: PageLoad) {
  // -1 means that a time is unknown, and is passed on so that no difference is made from it. Times
  // are in seconds: 10 and 10.7 give 700 milliseconds.
  const sinceStart = (time: number) =>
    time === -1 || startTime === -1 ? -1 : toMicroseconds((time - startTime) * 1000);
  return {
    startedDateTime: pseudoWallTime(mainRequest, startTime).toJSON(),
    id: `page_${id}`,
    title: url,
    pageTimings: {onContentLoad: sinceStart(contentLoadTime), onLoad: sinceStart(loadTime)},
  };
}
