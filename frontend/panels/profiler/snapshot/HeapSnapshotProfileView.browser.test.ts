/*
 * Drives the heap snapshot view in a real browser, with small made-up heaps loaded through the
 * profile type. A test builds a heap as text, loads it as a file and shows its profile, then reads
 * the result back from the table rows and the toolbar. The current type, view and toolbar are
 * shared between the helpers, so a view has to be shown before its rows or toolbar items are read.
 * Snapshots are processed asynchronously, which is why most expectations poll.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {Console} from '#core/common/events/Console.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {TempFile} from '#models/bindings/TempFile.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import {type NodeDescription, snapshotText} from '#testing/heapSnapshots.ts';
import {rightClick} from '#testing/menus.ts';
import {setUpPage} from '#testing/page.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import type {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import type {ToolbarInput} from '#ui/legacy/toolbar/ToolbarInput.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import panelStyles from '../profilesPanel.css?inline';
import {HeapSnapshotHeader} from './HeapSnapshotHeader.ts';
import {HeapSnapshotProfileType} from './HeapSnapshotProfileType.ts';
import type {HeapSnapshotProfileView} from './HeapSnapshotProfileView.ts';

let type: HeapSnapshotProfileType;
let view: HeapSnapshotProfileView | undefined;
let toolbar: ToolbarItem[];

beforeEach(() => {
  // The search test types a word without pressing Enter and relies on this setting.
  setUpPage({'search-as-you-type': true});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  type = new HeapSnapshotProfileType();
});

afterEach(() => {
  // Tests that show no view skip these steps. Clearing the variable keeps the next test from
  // disposing of the same view again.
  view?.detach();
  view?.disposeView();
  view = undefined;
  type.reset();
  vi.restoreAllMocks();
});

/** Items with the numbers from one up to the other. Item n has the id 2n + 1001, and a later one is smaller. */
function heapWithItems(from: number, to: number, others: Record<string, NodeDescription> = {}): string {
  // The end is exclusive: from 30 to 100 gives the 70 items 30 to 99, with sizes from 970 down to
  // 901. Sorted by falling size, the items therefore stand in the order of their numbers.
  const items = Array.from({length: to - from}, (_, i) => [
    `item${from + i}`,
    {name: 'Item', id: idOf(from + i), size: 1000 - from - i},
  ]);
  // The global object refers only to the first of the other nodes, so any further ones must be
  // reachable through that one. The global object and the list add 1 each to the total size.
  return snapshotText({
    root: {edges: [['shortcut', 'global', 'global']]},
    global: {size: 1, edges: ['list', ...Object.keys(others).slice(0, 1)]},
    list: {size: 1, edges: items.map(([key]) => key as string)},
    ...others,
    ...Object.fromEntries(items),
  });
}
/**
 * Item 120 has the id 1241. The ids are odd, as the view expects of JS objects, and must keep four
 * digits for listed() to recognise them.
 */
const idOf = (item: number) => 2 * item + 1001;

async function load(title: string, text: string): Promise<HeapSnapshotHeader> {
  // A null result means that loading met no error. The new profile is taken to be the last in the
  // list, so loads must not overlap.
  expect(await type.loadFromFile(new File([text], `${title}.heapsnapshot`))).toBeNull();
  return type.getProfiles().at(-1) as HeapSnapshotHeader;
}

/** High enough for all rows to be in the page. */
async function show(profile: HeapSnapshotHeader): Promise<HeapSnapshotProfileView> {
  view = profile.createView({showProfile: vi.fn(), showObject: vi.fn(), linkifyObject: vi.fn()});
  view.markAsRoot();
  view.registerRequiredCSS(panelStyles);
  view.element.style.cssText = 'display: flex; flex-direction: column; width: 900px; height: 6000px';
  view.show(document.body);
  toolbar = await view.toolbarItems();
  // The view fills itself in the background after it is made, so its first rows mark the point
  // from which a test can go on.
  await vi.waitUntil(() => rows().length);
  return view;
}

const RETAINERS = '.retaining-paths-view';
/**
 * The retainers use the same row class as the main grid, so the two are told apart by the pane
 * around them.
 */
const rows = (inRetainers = false) =>
  [...(view?.element.querySelectorAll('tr.data-grid-data-grid-node') ?? [])].filter(
    row => Boolean(row.closest(RETAINERS)) === inRetainers,
  );
const rowWith = (text: string, inRetainers = false) =>
  vi.waitUntil(() => rows(inRetainers).find(row => row.textContent.includes(text)));
const combo = (index: number) => toolbar[index] as ToolbarComboBox;
const labels = (index: number) =>
  combo(index)
    .options()
    .map(({text}) => text);
const choose = (index: number, label: string) => {
  combo(index).setSelectedIndex(labels(index).indexOf(label));
  // Browsers fire no change event for a selection made by script, so the handler has to be
  // triggered by hand.
  combo(index).element.dispatchEvent(new Event('change'));
};
/**
 * Positions in the array from toolbarItems for a plain snapshot. Position 4 is the text for the
 * selected size. A timeline leaves out two of the items, so these numbers would not fit it.
 */
const [PERSPECTIVE, CLASS_FILTER, BASE, FILTER, RESTORE] = [0, 1, 2, 3, 5];

/** The items in the grid as runs of numbers, and the gaps between them by their sizes. */
function listed(): string {
  const runs: Array<[number, number] | string> = [];
  for (const {textContent} of rows()) {
    const gap = /Show all (\d+)/.exec(textContent)?.[1];
    // For the id 1241 this gives (1241 - 1001) / 2 = 120. Rows of other kinds give NaN, which
    // neither extends a run nor starts one.
    const item = (Number(/^Item@(\d{4})/.exec(textContent)?.[1]) - 1001) / 2;
    const last = runs.at(-1);
    if (gap) {
      // Being a string, a gap also ends the run before it, so the items after it start a new one.
      runs.push(`(${gap})`);
    } else if (Array.isArray(last) && Math.abs(last[1] - item) === 1) {
      // A difference of one in either direction continues the run, so a reversed order reads as
      // 249-30.
      last[1] = item;
    } else if (!Number.isNaN(item)) {
      runs.push([item, item]);
    }
  }
  return runs.map(run => (Array.isArray(run) ? run.join('-') : run)).join(' ');
}

async function press(label: string): Promise<void> {
  const buttons = [...(view?.element.querySelectorAll<HTMLElement>('.show-more > *') ?? [])];
  buttons.find(button => button.textContent === label)?.click();
}

const selected = () => rows().find(row => row.classList.contains('selected'))?.textContent;

it('fetches instances in pages around what is revealed, and as many again in a new order', async () => {
  const view = await show(await load('one', heapWithItems(0, 250)));
  // Leaves only the row of the list's class. The object asked for next belongs to a class that is
  // filtered out, and must be revealed all the same.
  (toolbar[CLASS_FILTER] as ToolbarInput).setValue('LIST', true);
  await expect.poll(() => rows().length).toBe(1);

  view.selectLiveObject('Summary', String(idOf(120)));
  // A page of 100 starts at the revealed item, which leaves 120 items before it and 30 after it
  // out of 250.
  await expect.poll(listed).toBe('(120) 120-219 (30)');
  expect(selected()).toContain(`@${idOf(120)}`);
  await press('Show 100 before');
  await expect.poll(listed).toBe('0-99 (20) 120-219 (30)');
  view.selectLiveObject('Summary', String(idOf(110)));
  // Item 110 lies inside the gap of 20, items 100 to 119. Only the part from 110 on is filled, and
  // it joins the page that follows.
  await expect.poll(listed).toBe('0-99 (10) 110-219 (30)');
  await expect.poll(selected).toContain(`@${idOf(110)}`);
  await press('Show all 10');
  await expect.poll(listed).toBe('0-219 (30)');

  view.element.querySelector<HTMLElement>('[jslog*="constructors-view"] th.shallowSize-column')?.click();
  // 220 items were listed before the click, so 220 are fetched in the new order, smallest first.
  // The 30 left over are now items 29 to 0.
  await expect.poll(listed).toBe('249-30 (30)');
  expect(selected()).toContain(`@${idOf(110)}`);
});

it('steps through the matches of a search, wrapping around', async () => {
  const view = await show(await load('one', heapWithItems(0, 3)));
  const search = view.searchableView();
  search.showSearchField();
  // Typed at once, because otherwise the results for the first letters could be taken for those of the word.
  document.execCommand('insertText', false, 'item');
  await expect.poll(selected).toContain(`@${idOf(0)}`);
  // Going back from the first match has to lead to the last one.
  search.handleFindPreviousShortcut();
  await expect.poll(selected).toContain(`@${idOf(2)}`);
  // Replaces the whole search text with an id, which can match one object only.
  await userEvent.keyboard(`{Control>}a{/Control}@${idOf(1)}`);
  await expect.poll(selected).toContain(`@${idOf(1)}`);
  await expect.element(page.getByText('1 of 1')).toBeVisible();
  // Moves the selection away from the match, to show that the next step returns to it although it
  // is the only one.
  await userEvent.click(await rowWith('Item×3'));
  expect(selected()).not.toContain(`@${idOf(1)}`);
  search.handleFindNextShortcut();
  await expect.poll(selected).toContain(`@${idOf(1)}`);
});

it('lists added objects before deleted ones, and follows the snapshots that come and go', async () => {
  const first = await load('first', heapWithItems(0, 40));
  // The two heaps share items 30 to 39. The second one has 60 items of its own, 40 to 99, and
  // lacks the 30 items 0 to 29.
  const second = await load('second', heapWithItems(30, 100));
  await show(second);
  choose(FILTER, 'Objects allocated between first and second');
  await rowWith('Item×60');

  choose(PERSPECTIVE, 'Comparison');
  // The cells run together in the text: 60 added, 30 deleted, and a difference of +30.
  const row = await rowWith('Item6030+30');
  await userEvent.click(row.querySelector('td') as Element, {position: {x: 9, y: 9}});
  // The first 50 of the 90 changed items are listed. The 40 in the gap are the last 10 added ones
  // and all 30 deleted ones.
  await expect.poll(listed).toBe('40-89 (40)');
  await press('Show all 40');
  await expect.poll(listed).toBe('40-99 0-29');

  first.setTitle('before');
  expect(labels(BASE)).toEqual(['before', 'second']);
  // This filter does not depend on the other snapshot, so it must outlive the removal. The
  // comparison cannot, and gives way to the summary.
  choose(FILTER, 'Duplicated strings');
  type.removeProfile(first);
  expect(labels(PERSPECTIVE)).toEqual(['Summary', 'Containment', 'Statistics']);
  expect([PERSPECTIVE, FILTER].map(index => combo(index).selectedOption()?.text)).toEqual([
    'Summary',
    'Duplicated strings',
  ]);
});

it('opens the shortest retaining path, and the next one when a retainer is ignored', async () => {
  // The item is held in two ways: by the list, which the global object holds directly, and by a
  // longer chain through the two other nodes.
  const view = await show(
    await load('one', heapWithItems(0, 1, {far: {size: 1, edges: ['farther']}, farther: {size: 1, edges: ['item0']}})),
  );
  const path = () => rows(true).map(row => row.querySelector('.value')?.textContent);
  view.selectLiveObject('Summary', String(idOf(0)));
  await expect.poll(path).toEqual(['list', 'global', 'farther']);

  rightClick((await rowWith('list', true)).querySelector('.value') as Element).choose('Ignore this retainer');
  // The ignored retainer moves to the end, and the longer path is opened down to the global
  // object.
  await expect.poll(path).toEqual(['farther', 'far', 'global', 'list']);
  expect((await rowWith('list', true)).textContent).toContain('ignored');
  expect(toolbar[RESTORE].visible()).toBe(true);
  toolbar[RESTORE].dispatchEventToListeners('Click');
  await expect.poll(path).toEqual(['list', 'global', 'farther']);
  expect(toolbar[RESTORE].visible()).toBe(false);
});

it('in a narrow window, a retainer shows its property rather than its own name', async () => {
  const holder = {name: 'ContainerWithAnExtremelyLongName', size: 1, edges: [['property', 'cachedSession', 'item0']]};
  const view = await show(await load('one', heapWithItems(0, 1, {holder} as never)));
  view.selectLiveObject('Summary', String(idOf(0)));
  const row = await rowWith('cachedSession', true);
  // Too narrow for both names, so one of them has to be cut.
  row.querySelector<HTMLElement>('.event-properties')!.style.width = '120px';
  const isCut = (selector: string) => {
    const {scrollWidth, clientWidth} = row.querySelector(selector)!;
    return scrollWidth > clientWidth;
  };
  expect(['.value', '.property-name'].map(isCut)).toEqual([true, false]);

  view.element.style.width = '300px';
  view.doResize();
  expect(row.querySelector<HTMLElement>('td')!.offsetWidth).toBeGreaterThan(100);
});

it('loads chunks that no progress announced, and writes no file from a copy that cannot be read', async () => {
  const profile = new HeapSnapshotHeader(null, type);
  type.addProfile(profile);
  const statuses: unknown[] = [];
  profile.addEventListener('UpdateStatus', ({data}) => statuses.push(data.subtitle));
  // A total of zero must read as 0% and not as the result of a division by zero.
  profile.reportProgress(0, 0);
  profile.transferChunk(heapWithItems(0, 1));
  profile.finishLoad();
  // The one item counts 1000, the list and the global object 1 each.
  expect((await profile.loadPromise)?.totalSize).toBe(1002);
  expect(statuses[0]).toBe('0%');

  // Makes the stored copy of the snapshot unreadable. Saving must then stop before a file is
  // opened, and report the failure.
  vi.spyOn(TempFile.prototype, 'readRange').mockResolvedValue(null);
  const save = vi.spyOn(FileManager.instance(), 'save');
  const report = vi.spyOn(Console.instance(), 'error').mockImplementation(() => {});
  await profile.saveToFile();
  expect([save.mock.calls, report.mock.calls.flat()]).toEqual([[], ['Failed to open temp file with heap snapshot']]);
});
