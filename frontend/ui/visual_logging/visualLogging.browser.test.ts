/*
 * Runs visual logging in a real browser and checks what reaches the host: impressions, clicks and
 * resizes, and also the debugging aids built on them. One session serves all tests, so ids are
 * compared with each other and not with fixed numbers. A test usually builds elements with box,
 * puts them in the page with logged, which waits for the passes, and reads the calls that the spy
 * on the host has collected since the test began.
 */
import {afterEach, beforeAll, beforeEach, expect, it, type Mock, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Throttler} from '#core/common/async/Throttler.ts';
import {InspectorFrontendHostInstance as host} from '#core/host/InspectorFrontendHost.ts';
import * as VisualLogging from './visual_logging.ts';

interface Impression {
  id: number;
  type: number;
  parent?: number;
  width: number;
  height: number;
}

let recordImpression: Mock<typeof host.recordImpression>;
/**
 * A global and not an export of the module, hence the cast. It is looked up at each call.
 */
const expectVeEvents = (events: object[]): Promise<void> =>
  (globalThis as unknown as {expectVeEvents(events: object[]): Promise<void>}).expectVeEvents(events);

beforeAll(() => {
  // With the default delays of up to 3000 ms, logs would come long after settle has returned.
  const now = (): Throttler => new Throttler(0);
  VisualLogging.startLogging({
    processingThrottler: now(),
    keyboardLogThrottler: now(),
    hoverLogThrottler: now(),
    dragLogThrottler: now(),
    clickLogThrottler: now(),
    resizeLogThrottler: now(),
  });
});
beforeEach(() => {
  // The spy still calls the real method. A new one for each test lets the counts start at zero.
  recordImpression = vi.spyOn(host, 'recordImpression');
});
afterEach(() => {
  VisualLogging.setVeDebugLoggingEnabled(false);
  // Elements left in the page would be scanned again during the next test.
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

/**
 * Takes builders as well as strings, since the template turns either into the text of the
 * attribute. An empty style leaves the size to the content.
 */
const box = (jslog: unknown, style = 'width: 100px; height: 100px', ...children: (Node | string)[]): HTMLElement => {
  const element = document.createElement('div');
  element.setAttribute('jslog', `${jslog}`);
  element.style.cssText = style;
  element.append(...children);
  return element;
};
/**
 * One call to the host carries all impressions of a batch, so the batches are joined in the order
 * they were sent.
 */
const impressions = (): Impression[] =>
  recordImpression.mock.calls.flatMap(([record]) => record.impressions as Impression[]);
/** Two frames hold a pass and what it brings about. */
const settle = async (): Promise<void> => {
  for (let frame = 0; frame < 4; frame++) {
    await new Promise(requestAnimationFrame);
    await new Promise(resolve => setTimeout(resolve, 5));
  }
};
/**
 * Gives every impression since the test began, not just those of the elements passed in.
 */
const logged = async (...elements: Node[]): Promise<Impression[]> => {
  document.body.append(...elements);
  await settle();
  return impressions();
};

// The panel is only 2 px high, so its threshold drops from 10 to 2 and it counts. Of the toolbar,
// 100 - 95 = 5 px show, which is too little; of the link exactly 10 px show, and this visible part
// is the width logged.
it('logs what shows enough of itself', async () => {
  const types = (
    await logged(
      box(VisualLogging.panel(), 'width: 100px; height: 2px'),
      box(VisualLogging.toolbar(), 'position: fixed; left: -95px; top: 0; width: 100px; height: 100px'),
      box(VisualLogging.link(), 'position: fixed; left: -90px; top: 0; width: 100px; height: 100px'),
      box(VisualLogging.action(), 'display: none'),
    )
  ).map(({type, width, height}) => [type, width, height]);
  expect(types).toEqual([
    [48, 100, 2],
    [44, 10, 100],
  ]);
});

it('follows slots and shadow trees to the logical parent', async () => {
  const host = box(VisualLogging.panel());
  // The second child names no slot, and the shadow tree has no default slot, so it is never shown
  // and must not be logged.
  host.innerHTML = '<i slot="used" jslog="Action">used</i><i jslog="Toggle">unused</i>';
  host.attachShadow({mode: 'open'}).innerHTML = '<b jslog="Toolbar"><slot name="used"></slot></b>';
  const [panel, toolbar, action, ...others] = await logged(host);
  expect([panel.type, toolbar.type, action.type, others]).toEqual([48, 17, 29, []]);
  expect([toolbar.parent, action.parent]).toEqual([panel.id, toolbar.id]);

  // A change inside a shadow tree has to bring about a pass too, although the document's own tree
  // stays the same.
  host.shadowRoot!.querySelector('b')!.append(box(VisualLogging.link()));
  await settle();
  expect(impressions().at(-1)).toMatchObject({type: 44, parent: toolbar.id});
});

it('waits for the parent, and logs both when they come into view', async () => {
  // Fixed to the window, the child is in view from the start while its parent lies 5000 px down.
  // It must not be logged before the parent, whose id it refers to.
  const child = box(VisualLogging.action(), 'position: fixed; left: 0; top: 0; width: 50px; height: 50px');
  const parent = box(VisualLogging.panel(), 'position: absolute; top: 5000px; width: 50px; height: 50px', child);
  expect(await logged(parent)).toEqual([]);
  parent.style.top = '0';
  await settle();
  expect(impressions().map(({type}) => type)).toEqual([48, 29]);
});

it('takes the logical parent from a provider', async () => {
  const [opener, popup] = [box(VisualLogging.dropDown()), box(VisualLogging.menu().parent('mapped'))];
  // The mapped parent is a span without jslog, so the search goes on upwards from it and ends at
  // the opener.
  VisualLogging.setMappedParent(popup, opener.appendChild(document.createElement('span')));
  const [first, second] = await logged(opener, popup);
  expect(second.parent).toBe(first.id);
});

it('goes on with the element that replaces another', async () => {
  const recordClick = vi.spyOn(host, 'recordClick');
  const jslog = VisualLogging.treeItem().track({click: true});
  const [former, replacement] = [box(jslog), box(jslog)];
  const [{id}] = await logged(former);
  // The former element now lies inside its replacement, so one click passes through both. It must
  // still be recorded once, under the id that the former was given.
  replacement.append(former);
  document.body.append(replacement);
  VisualLogging.replaceLoggable(former, replacement);
  former.click();
  await settle();
  expect(recordClick.mock.calls).toEqual([[{veid: id, mouseButton: 0, doubleClick: false}]]);
  expect(impressions()).toHaveLength(1);
});

it('logs registered objects with their parents in one pass', async () => {
  const [menu, entry, panel] = [{}, Symbol(), box(VisualLogging.panel())];
  // The entry is registered before its parent, and the menu before its panel is in the page. The
  // impressions still come with parents first.
  VisualLogging.registerLoggable(entry, `${VisualLogging.item()}`, menu);
  VisualLogging.registerLoggable(menu, `${VisualLogging.menu()}`, panel);
  const all = await logged(panel);
  expect(all.map(({type}) => type)).toEqual([48, 67, 46]);
  expect(all.map(({parent}) => parent)).toEqual([undefined, all[0].id, all[1].id]);
  expect(recordImpression).toHaveBeenCalledOnce();
});

it.each([
  [49, 0],
  [50, 1],
])('a resize by %i px is logged %i times, for the outermost element', async (change, times) => {
  const recordResize = vi.spyOn(host, 'recordResize');
  const jslog = VisualLogging.section().track({resize: true});
  // The inner box takes its width from the outer one, so both change by the same amount and only
  // the outer may be logged.
  const outer = box(jslog, 'width: 100px; height: 200px', box(jslog, 'width: 100%; height: 50%'));
  await logged(outer);
  // Drops whatever was recorded while the boxes first appeared.
  recordResize.mockClear();
  outer.style.width = `${100 + change}px`;
  await settle();
  expect(recordResize).toHaveBeenCalledTimes(times);
});

it('shows the options of a select once it is opened', async () => {
  const select = document.createElement('select');
  select.setAttribute('jslog', `${VisualLogging.dropDown()}`);
  select.innerHTML = '<option jslog="Item">one</option>';
  expect(await logged(select)).toHaveLength(1);
  // A click from script sends the event without opening the browser's list. The event alone is
  // what makes the option count as shown.
  select.click();
  await settle();
  expect(impressions()).toHaveLength(2);
});

it('mirrors paths and interactions for tests', async () => {
  VisualLogging.setVeDebugLoggingEnabled(true, 'Test');
  const input = document.createElement('input');
  input.setAttribute('jslog', `${VisualLogging.textField('filter').track({change: true, keydown: 'Enter'})}`);
  const button = box(VisualLogging.action('clear').track({click: true}));
  document.body.append(
    box(VisualLogging.panel('console'), 'width: 300px', box(VisualLogging.toolbar(), '', button, input)),
  );
  // The toolbar and the text field are in the page as well, so an expectation need not name
  // everything that was logged.
  await expectVeEvents([{impressions: ['Panel: console', 'Panel: console > Toolbar > Action: clear']}]);

  VisualLogging.logSettingAccess('sound', true);
  await userEvent.click(button);
  // Neither letter matches the tracked key, so Enter is the only key press expected below.
  await userEvent.type(input, 'ab');
  await userEvent.keyboard('{Enter}');
  input.blur();
  await expectVeEvents([
    {interaction: 'SettingAccess: '},
    {interaction: 'Click: Panel: console > Toolbar > Action: clear'},
    {interaction: 'KeyDown: Panel: console > Toolbar > TextField: filter'},
  ]);
});

it('names the events that never came, and takes one expectation at a time', async () => {
  // Has to come before the expectation is set, so that its time limit runs on the fake clock.
  vi.useFakeTimers();
  // The rejection is given its handler here, before the clock moves, and awaited only afterwards.
  const missing = expect(expectVeEvents([{interaction: 'Click: a'}, {impressions: ['b', 'c']}])).rejects.toThrow(
    'Missing VE Events: Click: a\n[b, c]',
  );
  await expect(expectVeEvents([])).rejects.toThrow('VE events expectation already set.');
  vi.advanceTimersByTime(5000);
  await missing;
  vi.useRealTimers();
});

it('tells a session as states between rests', async () => {
  VisualLogging.setVeDebugLoggingEnabled(true, 'AdHocAnalysis');
  const {buildStateFlow} = globalThis as unknown as {buildStateFlow(): {children: {interactions: {type: string}[]}[]}};
  const button = box(VisualLogging.action('clear').track({click: true}));
  await logged(button);
  // Stops the clock 2000 ms ahead, which makes a rest between the impression and the click. The
  // click therefore lands in a second state, and the first has no interactions.
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2000);
  await userEvent.click(button);
  await settle();
  later.mockRestore();
  expect(buildStateFlow().children.map(({interactions}) => interactions.map(({type}) => type))).toEqual([
    [],
    ['Click'],
  ]);
});

it('shows the path under the pointer and hands over the one pressed', async () => {
  const pressed = vi.fn();
  const onPick = vi.fn();
  const link = box(VisualLogging.link('docs'), 'margin-left: 500px; width: 100px; height: 100px');
  link.addEventListener('mousedown', pressed);
  VisualLogging.setVeDebuggingEnabled(true, onPick);
  // Fetched right after debugging is switched on, which is what puts the overlay in the page.
  const overlay = document.querySelector<HTMLElement>('.ve-debug')!;
  document.body.append(box(VisualLogging.panel(), '', link));
  await settle();
  await userEvent.hover(link);
  expect(overlay.textContent).toBe('Panel > Link: docs');
  // The overlay sits 8 px below the element it describes.
  expect(overlay.getBoundingClientRect().top).toBe(link.getBoundingClientRect().bottom + 8);
  await userEvent.click(link);
  VisualLogging.setVeDebuggingEnabled(false);
  expect(onPick).toHaveBeenCalledWith('Panel > Link: docs');
  // The press picks the element and must not reach the page's own listeners.
  expect(pressed).not.toHaveBeenCalled();
  expect(link.style.outline).toBe('');
});
