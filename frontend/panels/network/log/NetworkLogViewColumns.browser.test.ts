/*
 * Runs the network log in a real browser and checks its columns from outside: the titles in the
 * grid, the stored setting and the order of the nodes. Before each test, beforeEach shows a log
 * with no stored columns and puts it into `shown`, which the helpers read whenever they are
 * called. A test that needs other settings detaches that log first and calls show() again with its
 * own. Changes go through the header menu, clicks, wheel events or the dialog's view, and tests
 * that depend on drawing wait for frames before they look.
 */
import {afterEach, beforeEach, expect, test} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import {ownText, showNetworkLog} from '#testing/networkLog.ts';
import type {DataGridWidget} from '#ui/legacy/components/data_grid/DataGridWidget.ts';
import {ContextMenu, type MenuItemDescriptor} from '#ui/legacy/menus/ContextMenu.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import type {NetworkManageCustomHeadersView} from './NetworkManageCustomHeadersView.ts';

/**
 * Replaced by each show(). The helpers read it when called and keep no copy, so they stay right
 * after a test has shown a second log.
 */
let shown: Awaited<ReturnType<typeof showNetworkLog>>;

/**
 * `stored` has to be in place before the log is built, since the columns are set up in its
 * constructor. Changing it later means showing a new log.
 */
const show = async (stored: object = {}): Promise<void> => {
  shown = await showNetworkLog({'network-log-columns': stored});
};

beforeEach(() => show());
afterEach(() => shown.root.detach());

const grid = () => document.querySelector<HTMLElement>('.network-log-grid')!;
const titles = () => [...grid().querySelectorAll('thead th:not(.corner) > div:first-child')].map(ownText);
const cells = (columnId: string) =>
  [...grid().querySelectorAll(`tr.data-grid-data-grid-node .${columnId}-column`)].map(ownText);
const storedColumns = () => Settings.instance().createSetting<Record<string, object>>('network-log-columns', {}).get();
const hasWaterfall = () => shown.view.element.classList.contains('has-waterfall');

/**
 * One frame is not enough, because work done in a frame can ask for another: #updateRowsSize
 * measures the header in one and only then schedules a draw.
 */
async function frames(): Promise<void> {
  for (let count = 0; count < 3; count++) {
    await new Promise(requestAnimationFrame);
  }
}

/** Opens the header's menu. */
function headerMenu() {
  // The menu is built anew for each call, so `checked` and `enabled` are those of the moment. It
  // is never shown; choose() runs the handler by the item's id.
  const menu = new ContextMenu(new MouseEvent('contextmenu'));
  (Widget.get(grid().parentElement!) as DataGridWidget).dataGrid.headerContextMenuCallback?.(menu);
  const find = (path: string[], items = menu.buildMenuDescriptors()): MenuItemDescriptor => {
    // Two items can be labelled Waterfall: the checkbox for the column and, further down in the
    // footer, the submenu with the sort keys. Taking the last one finds the submenu, which a path
    // such as Waterfall, Total Duration needs.
    const item = items.findLast(({label}) => label === path[0])!;
    return path.length > 1 ? find(path.slice(1), item.subItems) : item;
  };
  return {find: (...path: string[]) => find(path), choose: (...path: string[]) => menu.invokeHandler(find(path).id!)};
}

test('columns are shown and hidden, and kept; one that names the request always stays', async () => {
  expect(titles()).toEqual(['Name', 'Status', 'Type', 'Initiator', 'Size', 'Time']);
  expect(hasWaterfall()).toBe(false);
  expect(headerMenu().find('Name').enabled).toBe(false);
  // Url has to come first. While Name is the only visible column of its group, its item is
  // disabled; with both visible, Name can be hidden, and then Url is the one that is locked.
  headerMenu().choose('Url');
  headerMenu().choose('Name');
  headerMenu().choose('Response Headers', 'Server');
  expect(titles()).toEqual(['Url', 'Status', 'Type', 'Initiator', 'Size', 'Time', 'Server']);
  expect(headerMenu().find('Url')).toMatchObject({checked: true, enabled: false});
  expect(storedColumns()).toMatchObject({name: {visible: false}, url: {visible: true}, server: {visible: true}});

  // The narrow mode keeps one column that names the request. Name is hidden by now, so this is
  // Url. Going back must restore all seven columns, which shows that the switch leaves the choice
  // alone.
  shown.view.switchViewMode(false);
  expect(titles()).toEqual(['Url']);
  shown.view.switchViewMode(true);
  expect(titles()).toHaveLength(7);

  const columns = storedColumns();
  shown.root.detach();
  await show(columns);
  expect(titles()).toEqual(['Url', 'Status', 'Type', 'Initiator', 'Size', 'Time', 'Server']);
});

test('the arrow of a sorted column covers no text', () => {
  for (const columnId of ['size', 'time']) {
    const header = grid().querySelector<HTMLElement>(`th.${columnId}-column`)!;
    header.click();
    // A range gives the box of the text itself. The element around it may be wider than its text
    // and would then tell nothing about an overlap.
    const text = document.createRange();
    text.selectNodeContents(header.firstElementChild!);
    const arrow = header.querySelector('.sort-order-icon')!.getBoundingClientRect();
    // An arrow that is not rendered has an empty box, and comparing with its left edge would mean
    // nothing.
    expect(arrow.width).toBeGreaterThan(0);
    expect(text.getBoundingClientRect().right, columnId).toBeLessThanOrEqual(arrow.left);
  }
});

test('the rows stay where they are when the waterfall comes, also after the log has grown without it', async () => {
  let count = 0;
  const addRequests = () => {
    // `count` lives outside the function, so the ids run on: the first call adds r0 to r199, the
    // second r200 to r399. `end` is fixed once, when the loop starts.
    for (const end = count + 200; count < end; count++) {
      startRequest(shown.peer, `r${count}`, {timestamp: 100 + count});
    }
    return frames();
  };
  await addRequests();
  const menu = new ContextMenu(new MouseEvent('contextmenu'));
  (Widget.get(grid().parentElement!) as DataGridWidget).dataGrid.headerContextMenuCallback?.(menu);
  // find() takes the first item labelled Waterfall, the checkbox that shows the column.
  // headerMenu() would take the last one, the submenu.
  menu.invokeHandler(menu.buildMenuDescriptors().find(({label}) => label === 'Waterfall')!.id!);
  await frames();
  expect([hasWaterfall(), cells('name').at(-1)]).toEqual([true, 'r199']);

  shown.view.switchViewMode(false);
  await addRequests();
  // Moves away from the end of the log, so that a view which merely jumps to the last row would
  // fail the comparison below.
  grid().querySelector('.data-container')!.scrollTop -= 1000;
  await frames();
  const before = cells('name')[0];
  shown.view.switchViewMode(true);
  await frames();
  expect(cells('name')[0]).toBe(before);
});

test('quick turns of the wheel scroll as far as slow ones', async () => {
  shown.root.detach();
  await show({waterfall: {visible: true}});
  for (let count = 0; count < 200; count++) {
    startRequest(shown.peer, `r${count}`, {timestamp: 100 + count});
  }
  await frames();
  const scroller = document.querySelector('.network-waterfall-v-scroll')!;
  const before = scroller.scrollTop;
  // Four turns of 100 pixels must add up to 400, whether 30 or 100 milliseconds lie between them.
  // They go upwards, so the position before is the larger number.
  for (const pause of [30, 30, 100, 30]) {
    scroller.dispatchEvent(new WheelEvent('wheel', {deltaY: -100, bubbles: true, cancelable: true}));
    await new Promise(resolve => setTimeout(resolve, pause));
  }
  // The browser may add what a smooth scroll moves in its last frame.
  await expect.poll(() => Math.abs(before - scroller.scrollTop - 400)).toBeLessThan(20);
});

test('the waterfall shows beside the grid, and sorts it by its own keys', async () => {
  shown.root.detach();
  await show({waterfall: {visible: true}});
  expect(hasWaterfall()).toBe(true);
  shown.view.switchViewMode(false);
  expect(hasWaterfall()).toBe(false);
  shown.view.switchViewMode(true);

  // Id, start and duration in seconds. The three end at 109, 102 and 107, so the orders by start
  // and by duration differ: 100, 101, 102 against 1, 5, 9 for quick, fair, slow.
  for (const [id, start, duration] of [
    ['slow', 100, 9],
    ['quick', 101, 1],
    ['fair', 102, 5],
  ] as const) {
    startRequest(shown.peer, id, {timestamp: start});
    receiveResponse(shown.peer, id, {timestamp: start + duration});
    finishRequest(shown.peer, id, 0, start + duration);
  }
  const names = () => shown.view.flatNodesList().map(node => node.displayName());
  shown.view.refresh();
  expect(names()).toEqual(['slow', 'quick', 'fair']);
  headerMenu().choose('Waterfall', 'Total Duration');
  expect(names()).toEqual(['quick', 'fair', 'slow']);
  expect(shown.view.calculator().startAtZero).toBe(true);
  // The waterfall is already sorted in ascending order, so a click on its header reverses it: 9,
  // 5, 1.
  document.querySelector<HTMLElement>('.network-waterfall-header')!.click();
  expect(names()).toEqual(['slow', 'fair', 'quick']);
  headerMenu().choose('Waterfall', 'End Time');
  expect(shown.view.calculator().startAtZero).toBe(false);
});

test('the user adds, renames and removes columns for headers; they come back', async () => {
  shown.root.detach();
  // Holds a column that exists only through the setting, with its title, and one ordinary column
  // that is hidden. Showing the log must not write anything back, hence the comparison with the
  // same object.
  const stored = {'x-request-id': {visible: true, title: 'X-Request-Id'}, type: {visible: false}};
  await show(stored);
  expect(titles()).toEqual(['Name', 'Status', 'Initiator', 'Size', 'Time', 'X-Request-Id']);
  expect(storedColumns()).toEqual(stored);
  startRequest(shown.peer, 'cart');
  // The response spells the name differently from the column's title; the value must be found all
  // the same.
  receiveResponse(shown.peer, 'cart', {headers: {'X-Request-ID': 'r1'}});
  shown.view.refresh();
  expect(cells('x-request-id')).toEqual(['r1']);

  headerMenu().choose('Response Headers', 'Manage Header Columns…');
  const view = Widget.get(Dialog.getInstance()!.contentElement.firstElementChild!) as NetworkManageCustomHeadersView;
  // An empty `header` stands for a new item, as it does for the button that adds one. The value is
  // set after beginEdit(), which fills the shared editor with the old name.
  const commit = (header: string, name: string): void => {
    const editor = view.beginEdit({header});
    editor.control('header').value = name;
    view.commitEdit({header}, editor, !header);
  };
  commit('', ' X-Cache ');
  // Differs only in case from the id `vary` in the stored columns, and the titles below show no
  // column added for it.
  commit('', 'VARY');
  expect(titles().slice(5)).toEqual(['X-Request-Id', 'X-Cache']);
  // Only the case changes here, so the id stays the same while the title becomes the new spelling.
  commit('X-Request-Id', 'x-request-ID');
  commit('X-Cache', 'X-Served-By');
  expect(titles().slice(5)).toEqual(['x-request-ID', 'X-Served-By']);
  view.removeItemRequested({header: 'x-request-ID'});
  expect(titles().slice(5)).toEqual(['X-Served-By']);
  // The removed header is gone from the setting, the renamed one is kept under its new id, and the
  // waterfall still comes last.
  expect(Object.keys(storedColumns()).slice(-3)).toEqual(['vary', 'x-served-by', 'waterfall']);
  Dialog.getInstance()!.hide();
});
