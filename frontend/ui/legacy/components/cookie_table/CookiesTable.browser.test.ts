/*
 * These browser tests drive a real CookiesTable inside its data grid, reading the rendered rows
 * and typing into cells as a user would. The caller's side is played by a save mock and a refresh
 * callback that hands the table a fresh list through `setCookies`. The grid renders later than the
 * calls that change it, so expectations about rows poll with `vi.waitFor`.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Cookie, Type} from '#core/sdk/network/Cookie.ts';
import {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {setUpPage} from '#testing/page.ts';
import {CookiesTable} from './CookiesTable.ts';

/**
 * Each test has to assign it through `show`, because the clean-up after each test detaches it.
 */
let table: CookiesTable;

beforeEach(() => {
  setUpPage();
  IssuesManager.instance({forceNew: true});
});
afterEach(() => table.detach());

/**
 * Value, domain and path are the same for each cookie, so the name alone tells them apart.
 */
function cookieNamed(name: string): Cookie {
  const cookie = new Cookie(name, '1', Type.RESPONSE);
  cookie.addAttribute('domain', 'a.example');
  cookie.addAttribute('path', '/');
  return cookie;
}

function show(newTable: CookiesTable): void {
  table = newTable;
  table.markAsRoot();
  table.element.style.cssText = 'display: flex; flex-direction: column; width: 1200px; height: 200px';
  table.show(document.body);
}

/**
 * The rows are in the grid's shadow root. While there is no grid yet the result is an empty array,
 * so a polling expectation fails and is retried instead of throwing.
 */
const rows = (): HTMLElement[] => [
  ...(table.element
    .querySelector('rorezuvu-data-grid')
    ?.shadowRoot?.querySelectorAll<HTMLElement>('.data-grid-data-grid-node') ?? []),
];
/**
 * An editable table ends with the placeholder row, which adds an empty name to the list.
 */
const names = (): string[] => rows().map(row => row.firstElementChild!.textContent);

it('tells why cookies were refused', async () => {
  show(new CookiesTable(true));
  const [refused, exempt, fine] = [cookieNamed('b'), cookieNamed('c'), cookieNamed('a')];
  refused.addAttribute('secure');
  table.setCookies(
    [refused, exempt, fine],
    new Map([
      [
        refused,
        [
          {attribute: 'secure', uiString: 'Not secure'},
          {attribute: 'secure', uiString: 'Really not'},
          {attribute: null, uiString: 'Bad name'},
        ],
      ],
    ]),
    new Map([[exempt, {uiString: 'Let through'}]]),
  );
  await vi.waitFor(() => expect(names()).toEqual(['a', 'b', 'c']));
  // The expiry cell has a title attribute of its own, so cells are excluded and only icon titles
  // remain.
  const icons = rows().map(row => [...row.querySelectorAll<HTMLElement>('[title]:not(td)')].map(({title}) => title));
  expect(icons).toEqual([[], ['Bad name', 'Not secure\nReally not'], ['Let through']]);
  expect(rows().map(row => row.classList.contains('highlighted'))).toEqual([false, true, true]);
  // The source scheme and source port columns are missing here; with both there would be 14
  // headers.
  expect(table.element.querySelectorAll('th')).toHaveLength(12);
});

it('saves what is edited and created, and nothing that is invalid', async () => {
  let cookies = [cookieNamed('a'), cookieNamed('b')];
  const save = vi.fn(async (cookie: Cookie, old: Cookie | null) => {
    // The old cookie is matched by identity, so the table must pass the very object it was given
    // or saved last. For a new cookie `old` is null and nothing is dropped.
    cookies = [...cookies.filter(other => other !== old), cookie];
    return true;
  });
  // The table sorts the array it gets in place, so it is given a copy.
  show(new CookiesTable(false, save, () => table.setCookies([...cookies]), vi.fn(), vi.fn()));
  table.setCookieDomain('new.example');
  table.setCookies([...cookies]);
  await vi.waitFor(() => expect(names()).toEqual(['a', 'b', '']));

  await userEvent.dblClick(rows()[0].children[2]);
  await userEvent.keyboard('not a domain{Enter}');
  await vi.waitFor(() => expect(rows()[0].classList.contains('dirty')).toBe(true));
  // The refused text stays in the cell, and nothing has reached the callback.
  expect([rows()[0].children[2].textContent, save.mock.calls.length]).toEqual(['not a domain', 0]);
  await userEvent.dblClick(rows()[0].children[2]);
  await userEvent.keyboard('a.example{Enter}');
  await vi.waitFor(() => expect(rows()[0].classList.contains('dirty')).toBe(false));

  // A renamed cookie keeps its place, and the keys go on there.
  await userEvent.dblClick(rows()[0].firstElementChild!);
  // Tab starts the edit of the value before the renaming need be finished, so the second save has
  // to replace `c`, not `a`.
  await userEvent.keyboard('c{Tab}2{Enter}');
  await vi.waitFor(() => expect(cookies.map(each => `${each.name()}=${each.value()}`)).toEqual(['b=1', 'c=2']));
  // `c` still sorts under its former name `a`, hence before `b`.
  await vi.waitFor(() => expect(names()).toEqual(['c', 'b', '']));

  await userEvent.dblClick(rows().at(-1)!.firstElementChild!);
  await userEvent.keyboard('d{Enter}');
  await vi.waitFor(() => expect(names()).toContain('d'));
  const [created, old] = save.mock.lastCall!;
  expect([created.domain(), created.path(), created.session(), old]).toEqual(['new.example', '/', true, null]);
});

it('shows the stored cookie again after the browser has refused an edit', async () => {
  const save = vi.fn(async () => {
    // This call comes in the middle of a save, so the table ignores it; the list shown afterwards
    // comes from the refresh callback.
    table.setCookies([cookieNamed('a')]);
    return false;
  });
  show(new CookiesTable(false, save, () => table.setCookies([cookieNamed('a')]), vi.fn(), vi.fn()));
  table.setCookies([cookieNamed('a')]);
  await vi.waitFor(() => expect(names()).toEqual(['a', '']));
  await userEvent.click(rows()[0].children[5]);
  // The list holds a new object with the same key, so the selected row has to be found by key.
  table.setCookies([cookieNamed('a')]);
  await table.updateComplete;
  await userEvent.dblClick(rows()[0].firstElementChild!);
  await userEvent.keyboard('b{Enter}');
  await vi.waitFor(() => expect(save).toHaveBeenCalledOnce());
  await vi.waitFor(() => expect(names()).toEqual(['a', '']));
});
