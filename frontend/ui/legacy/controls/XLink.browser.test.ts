/*
 * Checks how a link reacts to mouse, keyboard and changes of its attributes, and what it adds to
 * context menus. The host's function for opening tabs is replaced for the whole file, so addresses
 * are recorded and no tab opens. Each test shows at most one link, which is removed afterwards.
 */
import {afterEach, beforeAll, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {setUpPage} from '#testing/page.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ContextMenuProvider, XLink} from './XLink.ts';

beforeAll(() => setUpPage());
const open = vi.spyOn(InspectorFrontendHostInstance, 'openInNewTab').mockImplementation(() => {});
afterEach(() => {
  open.mockClear();
  document.querySelector('x-link')?.remove();
});

const url = 'https://example.com/';

function show(...args: Parameters<typeof XLink.create>): XLink {
  const link = XLink.create(...args) as XLink;
  document.body.append(link);
  return link;
}

function menuLabels(target: Node): Array<string | undefined> {
  const menu = new ContextMenu(new MouseEvent('contextmenu'));
  // Asks the provider directly and reads the entries it added, without showing a menu.
  new ContextMenuProvider().appendApplicableItems(new Event('contextmenu'), menu, target);
  return menu.buildMenuDescriptors().map(({label}) => label);
}

it('opens by click, Enter and Space, and offers itself in the menus of what it holds', async () => {
  const link = show(url);
  const invoked = vi.fn();
  link.addEventListener('x-link-invoke', invoked);
  await userEvent.click(link);
  link.focus();
  // The letter opens nothing; Enter and Space do, which makes three with the click before.
  await userEvent.keyboard('a{Enter} ');
  expect([open.mock.calls, invoked.mock.calls.length]).toEqual([[[url], [url], [url]], 3]);
  // The target is the text inside the link, so the provider has to climb to find it.
  expect(menuLabels(link.firstChild!)).toEqual(['Open in new tab', 'Copy link address']);
});

it.each([['javascript:alert(1)'], ['/relative'], ['']])('does nothing for "%s"', address => {
  const link = show(address, 'text');
  link.click();
  expect([link.href, open.mock.calls, menuLabels(link)]).toEqual([null, [], []]);
});

it('leaves clicks to what is around it when it is told so', () => {
  const link = show(url, undefined, undefined, true);
  const around = vi.fn();
  document.body.addEventListener('click', around, {once: true});
  link.click();
  // The click passes through to the body, while the menu keeps both of its entries.
  expect([open.mock.calls, around.mock.calls.length, menuLabels(link).length]).toEqual([[], 1, 2]);
});

it('shows a long address shortened, and the whole one as its tooltip, which follows the address', () => {
  // The address has 20 + 200 = 220 characters, of which the text shows 150.
  const long = `https://example.com/${'a'.repeat(200)}`;
  const link = show(long);
  expect([link.textContent?.length, link.href, link.title]).toEqual([150, long, long]);
  link.setAttribute('href', url);
  expect(link.title).toBe(url);
  // A title that differs from the address counts as the user's own and survives later changes of
  // it.
  link.title = 'own';
  link.setAttribute('href', long);
  expect(link.title).toBe('own');
  link.removeAttribute('tabindex');
  expect(link.tabIndex).toBe(0);
});

it('tells only our documentation where a visitor comes from', () => {
  // Only the exact host gets the parameter: a subdomain does not, and an existing utm_source is
  // kept.
  vi.stubEnv('VITE_DOCUMENTATION_HOSTS', 'docs.example');
  openInNewTab('https://docs.example/a?utm_source=x');
  openInNewTab('https://docs.example/a');
  openInNewTab('https://sub.docs.example/a');
  expect(open.mock.calls.flat()).toEqual([
    'https://docs.example/a?utm_source=x',
    'https://docs.example/a?utm_source=rorezuvu',
    'https://sub.docs.example/a',
  ]);
  expect(() => openInNewTab('no address')).toThrow(TypeError);
  vi.unstubAllEnvs();
});
