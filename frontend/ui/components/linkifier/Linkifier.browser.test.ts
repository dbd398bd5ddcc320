/*
 * Checks in a real page what a link shows, what a click on it does, and that it refuses an empty
 * address. The helpers build a link from its data, attach it and wait for the scheduled render
 * before they hand out the anchor.
 */
import {expect, it} from 'vitest';
import {createSettings} from '#testing/settings.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {Linkifier, type LinkifierClick, type LinkifierData} from './Linkifier.ts';

const url = 'https://a.test/js/cart.js';

async function anchorOf(linkifier: Linkifier): Promise<HTMLAnchorElement> {
  document.body.replaceChildren(linkifier);
  await RenderCoordinator.done();
  return linkifier.shadowRoot!.querySelector('a')!;
}

function linkTo(data: LinkifierData): Linkifier {
  createSettings();
  const linkifier = new Linkifier();
  linkifier.data = data;
  return linkifier;
}

it.each([
  [{url}, 'a.test/js/cart.js'],
  [{url, lineNumber: 0}, 'a.test/js/cart.js:1'],
  [{url, lineNumber: 0, linkText: '[1]'}, '[1]'],
])('%j reads "%s", and so does its copy', async (data, text) => {
  const linkifier = linkTo(data);
  // Copied before the original is attached, so the copy can't depend on a finished render.
  const copy = linkifier.cloneNode(true) as Linkifier;
  expect((await anchorOf(linkifier)).textContent).toBe(text);
  expect((await anchorOf(copy)).textContent).toBe(text);
});

it('a click tells the window of the place and leaves the page where it is', async () => {
  const anchor = await anchorOf(linkTo({url, lineNumber: 4, columnNumber: 2, title: 'Cart'}));
  const {promise, resolve} = Promise.withResolvers<LinkifierClick>();
  // Listening has to start before the click, because the event is dispatched synchronously.
  window.addEventListener('linkifieractivated', event => resolve(event as LinkifierClick), {once: true});
  // `preventDefault` has no effect on an event that isn't cancelable, and `defaultPrevented` would
  // stay false.
  const click = new MouseEvent('click', {bubbles: true, cancelable: true});
  anchor.dispatchEvent(click);
  expect([(await promise).data, click.defaultPrevented, anchor.title]).toEqual([
    {url, lineNumber: 4, columnNumber: 2},
    true,
    'Cart',
  ]);
});

it('needs an address', () => {
  expect(() => linkTo({url: ''})).toThrow('Cannot construct a Linkifier without providing a valid string URL.');
});
