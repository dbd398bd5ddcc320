/*
 * Checks the tree in a real browser page, by real key presses and clicks as well as direct calls.
 * Before each test a fresh tree goes into the document with the same nested rows, and a map from
 * title to element lets the tests name rows by title. The tests then compare the selection, the
 * focus, the open elements or the rows themselves with what they expect. Where scrolling or
 * drawing is involved they wait first, because the tree scrolls in a later animation frame.
 */
import {afterEach, beforeAll, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {Config} from '#ui/legacy/editing/InplaceEditor.ts';
import {TreeElement} from './TreeElement.ts';
import {Events, TreeOutlineInShadow} from './TreeOutline.ts';

beforeAll(() => setUpPage());

/**
 * A string is a row without children; a pair is a title with the shape of its children, so ['c',
 * ['c1']] is c holding c1.
 */
type Shape = Array<string | [string, Shape]>;

let outline: TreeOutlineInShadow;
/**
 * Titles are never taken out during a test, so an element that was removed from the tree can still
 * be looked up. Two rows built with one title would leave only the later one here.
 */
let byTitle: Map<string, TreeElement>;

/**
 * Appends each element before building its children, so the children join a parent that already
 * has its place. The default parent is worked out at each call and thus belongs to the current
 * test's tree.
 */
function build(shape: Shape, parent: TreeElement = outline.rootElement()): void {
  for (const entry of shape) {
    const [title, children] = typeof entry === 'string' ? [entry, []] : entry;
    const element = new TreeElement(title);
    byTitle.set(title, element);
    parent.appendChild(element);
    build(children, element);
  }
}

const get = (title: string): TreeElement => byTitle.get(title)!;
const selected = (): unknown => outline.selectedTreeElement?.title ?? null;
/**
 * Asks the shadow root, because the document's own activeElement would stop at the host. A focused
 * row reads as its text, the content list as 'tree', and no focus inside the tree as undefined.
 */
const focused = (): string | undefined => {
  const element = outline.shadowRoot.activeElement;
  return element === outline.contentElement ? 'tree' : element?.textContent;
};
/**
 * Frame callbacks run in the order they were asked for, so a wait that starts after a scroll
 * request ends after that scroll.
 */
const frame = (): Promise<unknown> => new Promise(requestAnimationFrame);

beforeEach(() => {
  outline = new TreeOutlineInShadow();
  byTitle = new Map();
  document.body.append(outline.element);
  // In full the order is a, a1, a11, a2, b, c, c1. All start closed, so only a, b and c are in
  // view.
  build([['a', [['a1', ['a11']], 'a2']], 'b', ['c', ['c1']]]);
});
afterEach(() => outline.element.remove());

describe('keys', () => {
  // With a open the rows in view run a, a1, a2, b, c, so ArrowUp from b lands on a2; with all
  // closed, two ArrowDown from a pass b and end on c. Home and End do nothing without a selection,
  // and arrows with Shift or Control leave it where it is.
  it.each([
    // From the selection and the open elements, by the keys, to the selection and the open elements.
    [null, '', '{ArrowDown}', 'a', ''],
    [null, 'c', '{ArrowUp}', 'c1', 'c'],
    [null, '', '{Home}{End}', null, ''],
    ['a', '', '{ArrowDown}{ArrowDown}', 'c', ''],
    ['a', 'a', '{ArrowDown}', 'a1', 'a'],
    ['b', 'a', '{ArrowUp}', 'a2', 'a'],
    ['a', '', '{ArrowRight}', 'a', 'a'],
    ['a', '', '{ArrowRight}{ArrowRight}', 'a1', 'a'],
    ['b', '', '{ArrowRight}{ArrowLeft}', 'b', ''],
    ['a1', 'a', '{ArrowLeft}', 'a', 'a'],
    ['a', 'a', '{ArrowLeft}', 'a', ''],
    ['a', '', '{Alt>}{ArrowRight}{/Alt}', 'a', 'a,a1'],
    ['a', 'a,a1', '{Alt>}{ArrowLeft}{/Alt}{ArrowRight}', 'a', 'a'],
    ['b', '', '{Home}', 'a', ''],
    ['a', 'c', '{End}', 'c1', 'c'],
    ['a', '', '{Enter}', 'a', 'a'],
    ['a', 'a', '{Enter}', 'a', ''],
    ['b', '', '{Shift>}{ArrowDown}{/Shift}{Control>}{ArrowUp}{/Control}', 'b', ''],
  ])('from %s with "%s" open %s leads to %s with "%s" open', async (from, open, keys, to, openAfterwards) => {
    // Splitting an empty string gives one empty title, which the filter drops before the lookup.
    for (const title of open.split(',').filter(Boolean)) {
      get(title).expand();
    }
    if (from) {
      get(from).select();
    } else {
      // With nothing selected the content list takes the focus, since keys must start inside the
      // tree to reach its listener.
      outline.focus();
    }
    await userEvent.keyboard(keys);
    expect(selected()).toBe(to);
    expect(focused()).toBe(to ?? 'tree');
    // The map keeps the order of building, parents before children, so the open titles join as
    // 'a,a1' whatever order they were opened in.
    expect(
      [...byTitle.values()]
        .filter(element => element.expanded)
        .map(element => element.title)
        .join(),
    ).toBe(openAfterwards);
  });

  it('skip what cannot be selected, and reveal a selection that lies in a closed element', async () => {
    get('b').selectable = false;
    get('a').select();
    await userEvent.keyboard('{ArrowDown}');
    expect(selected()).toBe('c');
    outline.contentElement.focus();
    get('a11').select();
    // The selected a11 lies in closed elements, so this key only opens a and a1 around it and
    // leaves the selection alone.
    await userEvent.keyboard('{ArrowRight}');
    expect([get('a').expanded, get('a1').expanded, selected()]).toEqual([true, true, 'a11']);
  });
});

it('is one tab stop', () => {
  const stops = (): string[] =>
    [outline.contentElement, ...outline.contentElement.querySelectorAll<HTMLElement>('li')]
      .filter(element => element.tabIndex === 0)
      .map(element => element.getAttribute('role')!);
  expect(stops()).toEqual(['tree']);
  // Two selections in turn show that b gives up its tab stop when a takes it.
  get('b').select();
  get('a').select();
  expect(stops()).toEqual(['treeitem']);
});

// Each entry holds the selected row, the change, and the row expected afterwards. Removing b
// passes the selection to its next sibling c; c has none, so it falls back to b; a11 is an only
// child, so its parent a1 takes over. Hiding c is expected to select a.
it.each([
  ['b', (): void => outline.removeChild(get('b')), 'c'],
  ['c1', (): void => outline.removeChild(get('c')), 'b'],
  ['a1', (): void => get('a').removeChild(get('a1')), 'a2'],
  ['a11', (): void => get('a1').removeChild(get('a11')), 'a1'],
  ['a11', (): void => get('a').removeChildren(), 'a'],
  ['a11', (): void => get('a').collapse(), 'a'],
  ['c1', (): void => void (get('c').hidden = true), 'a'],
])('moves the selection and the focus from %s, when it goes, to the nearest row', (from, change, to) => {
  for (const element of byTitle.values()) {
    element.expand();
  }
  get(from).select();
  change();
  expect([selected(), focused()]).toEqual([to, to]);
});

it('gives the focus to the tree when its last row goes', () => {
  get('b').select();
  outline.removeChildren();
  expect([selected(), focused()]).toEqual([null, 'tree']);
});

it('keeps a sorted tree sorted, new ones before their equals', () => {
  // Only first letters are compared, which makes b1 and b2 equal. The list grows from b1 to a1 b1,
  // then a1 b1 c1, and b2 goes in before b1.
  outline.setComparator((a, b) => a.titleAsText()[0]!.localeCompare(b.titleAsText()[0]!));
  outline.removeChildren();
  for (const title of ['b1', 'a1', 'c1', 'b2']) {
    outline.appendChild(new TreeElement(title));
  }
  expect(
    outline
      .rootElement()
      .children()
      .map(element => element.title),
  ).toEqual(['a1', 'b2', 'b1', 'c1']);
  // The rows in the document must follow the same order as the list of children.
  expect([...outline.contentElement.querySelectorAll('li')].map(row => row.textContent)).toEqual([
    'a1',
    'b2',
    'b1',
    'c1',
  ]);
});

it('never lists an element under two parents', () => {
  // Replaces console.assert so that the expected complaint is recorded and not printed.
  const report = vi.spyOn(console, 'assert').mockImplementation(() => {});
  // a1 still belongs to a here, so it has to leave a on the way, while its child a11 stays bound
  // to the same tree. That leaves a2 as the first and only child of a.
  get('b').appendChild(get('a1'));
  expect(report).toHaveBeenCalledWith(false, expect.stringContaining('already in the tree'));
  report.mockRestore();
  expect(get('a').indexOfChild(get('a1'))).toBe(-1);
  expect([get('a1').parent, get('a1').treeOutline, get('a11').treeOutline]).toEqual([get('b'), outline, outline]);
  expect([get('a2').previousSibling, get('a').childCount()]).toEqual([null, 1]);
});

it('tells the elements and the listeners what happens, parents first', () => {
  const log: string[] = [];
  class Logged extends TreeElement {
    override onbind(): void {
      log.push(`bind ${this.title}`);
    }
    override onunbind(): void {
      log.push(`unbind ${this.title}`);
    }
    override onattach(): void {
      log.push(`attach ${this.title}`);
    }
    override onexpand(): void {
      log.push(`expand ${this.title}`);
    }
  }
  for (const name of Object.values(Events)) {
    outline.addEventListener(name, ({data}) => log.push(`${name} ${data?.title ?? ''}`.trim()));
  }
  const parent = new Logged('p');
  parent.appendChild(new Logged('q'));
  // Drops whatever was logged while p and q were put together outside the tree, so the list starts
  // with the insertion.
  log.length = 0;
  outline.appendChild(parent);
  parent.expand();
  parent.select();
  // The selected p is the last row, so the selection moves to c before p is unbound. One
  // ElementsDetached closes the whole removal, q included.
  outline.removeChild(parent);
  expect(log).toEqual([
    'bind p',
    'bind q',
    'attach p',
    'ElementAttached p',
    'expand p',
    'ElementExpanded p',
    'ElementSelected p',
    'ElementSelected c',
    'unbind p',
    'unbind q',
    'ElementsDetached',
  ]);
});

/**
 * Filling an element adds another one of the same kind, so opening without a limit would never
 * end.
 */
class Endless extends TreeElement {
  populated = 0;

  constructor() {
    super('endless', true);
  }

  /**
   * Counts at once but appends only after a microtask, so a second call made in between would show
   * in the count.
   */
  override async onpopulate(): Promise<void> {
    this.populated++;
    await Promise.resolve();
    this.appendChild(new Endless());
  }
}

// A missing depth and NaN both open 3 levels, 0 opens none, and 5 opens exactly 5.
it.each([
  [undefined, 3],
  [Number.NaN, 3],
  [0, 0],
  [5, 5],
])('opens %s levels of an endless tree, each populated once', async (maxDepth, levels) => {
  const element = new Endless();
  outline.appendChild(element);
  // Both calls start before the first child exists, and still each element may be populated only
  // once.
  await Promise.all([element.expandRecursively(maxDepth), element.expandRecursively(maxDepth)]);
  let open = 0;
  for (let e: TreeElement | null = element; e?.expanded; e = e.firstChild()) {
    expect((e as Endless).populated).toBe(1);
    open++;
  }
  expect(open).toBe(levels);
});

it('opens an element on insertion that was opened before, and fills it anew after an invalidation', async () => {
  const element = new Endless();
  // Opening outside a tree only remembers the state; onpopulate waits for the insertion.
  element.expand();
  expect(element.populated).toBe(0);
  outline.appendChild(element);
  await Promise.resolve();
  await Promise.resolve();
  expect([element.populated, element.childCount()]).toEqual([1, 1]);
  // The next opening after an invalidation runs onpopulate again, which takes the count from 1 to
  // 2.
  element.invalidateChildren();
  element.collapse();
  element.expand();
  expect(element.populated).toBe(2);
});

it('toggles by the arrow and selects by the row', async () => {
  const row = get('a').listItemElement;
  // A click at x 5 hits the arrow, which toggles without selecting; one at x 60 hits the row,
  // which selects without toggling.
  await userEvent.click(row, {position: {x: 5, y: 8}});
  expect([get('a').expanded, selected()]).toEqual([true, null]);
  await userEvent.click(row, {position: {x: 60, y: 8}});
  expect([get('a').expanded, selected()]).toEqual([true, 'a']);
  await userEvent.dblClick(get('c').listItemElement, {position: {x: 60, y: 8}});
  expect(get('c').expanded).toBe(true);
  const box = get('a1').listItemElement.getBoundingClientRect();
  expect(outline.treeElementFromPoint(box.x + 30, box.y + 5)).toBe(get('a1'));
});

it('scrolls once, to the element revealed last, also below other content', async () => {
  const scroller = document.createElement('div');
  // The header is taller than the scroller, so the tree starts out of view and the scroll distance
  // has to include what stands above it.
  scroller.style.cssText = 'position: relative; height: 100px; width: 200px; overflow: auto';
  const header = document.createElement('div');
  header.style.height = '300px';
  document.body.append(scroller);
  scroller.append(header, outline.element);
  outline.removeChildren();
  build(Array.from({length: 50}, (_, index) => `row ${index}`));
  // Both requests fall into the same frame, and only the second may decide where the view ends up.
  get('row 2').reveal();
  get('row 20').reveal();
  await frame();
  await frame();
  const offset = get('row 20').listItemElement.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
  expect(Math.abs(offset)).toBeLessThan(1);
  const {scrollTop} = scroller;
  // Row 21 lies just below row 20, which is at the top edge, so it is in view already and nothing
  // may move.
  get('row 21').reveal();
  await frame();
  await frame();
  expect(scroller.scrollTop).toBe(scrollTop);
  scroller.remove();
});

it('renames a row in place', async () => {
  const commit = vi.fn();
  const element = get('b');
  element.select();
  element.startEditingTitle(new Config(commit, vi.fn(), 'context'));
  // Typing replaces the whole title because editing starts with it selected. ArrowDown belongs to
  // the text while editing, so b stays selected, and Enter commits.
  await userEvent.keyboard('new{ArrowDown}{Enter}');
  expect(commit).toHaveBeenCalledWith(element.titleElement, 'new', 'b', 'context', '');
  expect([selected(), focused()]).toEqual(['b', 'new']);
});

it('draws only the rows near the view of a very long list, and keeps all in order', async () => {
  const parent = get('b');
  for (let i = 0; i < 3000; i++) {
    parent.appendChild(new TreeElement(`row ${i}`));
  }
  parent.expand();
  outline.element.style.cssText = 'height: 300px; overflow: auto';
  // Swaps a row in the middle, so that the order is checked after a removal and an insertion and
  // not only after appending.
  parent.removeChildAtIndex(2000);
  parent.insertChild(new TreeElement('new'), 2000);
  const rows = [...parent.childrenListElement.querySelectorAll('li')];
  expect(rows).toEqual(parent.children().map(child => child.listItemElement));
  await frame();
  await frame();
  // With this option a row counts as invisible when content-visibility: auto makes the browser
  // skip it, although it stays in the document.
  const isDrawn = (index: number): boolean => rows[index].checkVisibility({contentVisibilityAuto: true});
  expect([isDrawn(10), isDrawn(2000)]).toEqual([true, false]);

  parent.childAt(2000)!.revealAndSelect();
  await expect.poll(() => isDrawn(2000)).toBe(true);
  const row = rows[2000].getBoundingClientRect();
  const view = outline.element.getBoundingClientRect();
  expect(row.top >= view.top && row.bottom <= view.bottom).toBe(true);
  // Counts direct child elements of any kind, so a leftover wrapper would fail here as well as a
  // leftover row.
  parent.removeChildren();
  expect(parent.childrenListElement.childElementCount).toBe(0);
});
