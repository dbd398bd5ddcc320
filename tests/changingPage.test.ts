/*
 * Checks that views keep focus, scroll positions and open tree items while the inspected page
 * changes beneath them. SITE offers tick(n), which alters text, attributes, style, storage and
 * frames at once, and count(), which changes an object for as long as it is stepped through.
 * placeIn takes a snapshot of what the user sees, and the tests compare snapshots from before and
 * after the changes. The entries of VIEWS run in one window, one after another, on the element
 * selected at the start.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/**
 * An odd n puts the frame in and an even n removes it. The storage keys run from key 100 to key
 * 159, three digits each, so sorting them as text keeps their numeric order. The many headings,
 * keys and properties make the views long enough to scroll.
 */
const SITE = {
  'index.html': `<!doctype html><style>p { margin: 8px; border: 1px solid red } body { margin: 9px }</style>
<p id="clock">0 ticks</p><div id="frames"></div><div id="headings"></div>
<script>
  headings.innerHTML = Array.from({length: 120}, (_, i) => '<h2>Heading ' + i + '</h2>').join('');
  for (let i = 0; i < 60; i++) localStorage.setItem('key ' + (100 + i), i);
  clock.big = Object.fromEntries(Array.from({length: 60}, (_, i) => ['key' + i, {v: i}]));
  function tick(n) {
    clock.textContent = clock.title = clock.ariaLabel = n + ' ticks';
    clock.style.paddingLeft = n + 'px';
    localStorage.setItem('key 103', n + ' ticks');
    document.getElementById('frames').innerHTML = n % 2 ? '<iframe src="{{otherOrigin}}/frame.html"></iframe>' : '';
  }
  function count(step) {
    for (let i = 0; ; i++) clock.big.key0.v = i;
  }
</script>`,
  'frame.html': 'A frame',
};

/** What the user would miss. */
const placeIn = (page: Page) =>
  page.evaluate(() => {
    // querySelectorAll does not look into shadow roots, so each element is followed by the
    // contents of its own. The empty fragment ends the recursion for an element without one.
    const within = (root: ParentNode): Element[] =>
      [...root.querySelectorAll('*')].flatMap(element => [
        element,
        ...within(element.shadowRoot ?? new DocumentFragment()),
      ]);
    // The document reports just the outermost host of the focus, so this descends until it reaches
    // the element that really has it.
    let focused = document.activeElement;
    while (focused?.shadowRoot?.activeElement) {
      focused = focused.shadowRoot.activeElement;
    }
    const shown = within(document).filter(element => element.checkVisibility());
    // Offsets of zero are dropped, which leaves the scrolled elements in tree order. Hidden
    // elements were filtered out, so a panel in the background does not count.
    return {
      focused: focused?.textContent,
      offsets: shown.map(({scrollTop}) => scrollTop).filter(Boolean),
      open: shown.filter(element => element.matches('li.expanded')).length,
    };
  });

type Opened = Awaited<ReturnType<typeof workbench.open>>;

/** Each opens a view and goes somewhere in it. The text is there once the view shows the last change. */
const VIEWS: Record<string, [open: (opened: Opened) => Promise<void>, textAfter: (ticks: number) => string]> = {
  'computed styles in groups, one of them closed': [
    async ({page}) => {
      await page.getByRole('tab', {name: 'Computed'}).click();
      const group = page.locator('rorezuvu-tree-outline li.is-top-level', {hasText: 'border-left-color'}).last();
      await page.locator('rorezuvu-tree-outline li.is-top-level > span > .arrow-icon').first().click();
      // A list item also spans its open children, so a click in its middle could land on one of
      // them. This position stays in its first row.
      await group.locator('li', {hasText: 'border-left-color'}).click({position: {x: 60, y: 5}});
      await page.keyboard.press('ArrowRight');
    },
    ticks => `${ticks}px`,
  ],
  'properties below an open one': [
    async ({page, showView}) => {
      await showView('elements.dom-properties');
      // Opens one level after another: big, key50 within it, and v within that. The anchors matter
      // because the text of an outer item contains that of the inner ones.
      for (const name of [/^big: /, /^key50: /, /^v: 50/]) {
        await page.locator('.object-properties-section li', {hasText: name}).first().click();
      }
    },
    ticks => `title: "${ticks} ticks"`,
  ],
  'styles with an open shorthand': [
    async ({page}) => {
      await page.getByRole('tab', {name: 'Styles'}).click();
      await page.locator('.styles-section .expand-icon').last().click();
      await page.locator('.styles-section').last().click();
    },
    ticks => `padding-left: ${ticks}px;`,
  ],
  'what the browser tells assistive technology': [
    async ({page, showView}) => {
      await showView('accessibility.view');
      await page.locator('.accessibility-computed li', {hasText: /^Role/}).click();
    },
    ticks => `Name: "${ticks} ticks"`,
  ],
  'local storage, while frames of another site come and go': [
    async ({page, showView}) => {
      await showView('resources');
      await page.getByRole('treeitem', {name: 'Local storage'}).click();
      // The right arrow opens the item and the down arrow moves to the first origin below it. The
      // selected row, key 105, lies just below key 103, which each tick rewrites.
      await page.keyboard.press('ArrowRight');
      await page.keyboard.press('ArrowDown');
      await page.locator('.data-grid tr', {hasText: 'key 105'}).click();
    },
    ticks => `${ticks} ticks`,
  ],
  'the accessibility tree': [
    async ({page, showView}) => {
      await showView('elements');
      await page.locator('.axtree-button').click();
      await page.getByText('"Heading 80"').first().click();
    },
    ticks => `"${ticks} ticks"`,
  ],
};

test('whatever the page changes, a view keeps its place', async () => {
  const site = await workbench.openSite(SITE);
  const opened = await workbench.open('rorezuvu_app', site, {
    panel: 'elements',
    settings: {'group-computed-styles': true},
    context: {viewport: {width: 1280, height: 500}},
  });
  const {page, problems} = opened;
  // The counter is raised before use, so the first call is tick(2), and the element is then found
  // by that text.
  let ticks = 1;
  const tick = () => site.evaluate(`tick(${++ticks})`);
  await tick();
  await page.locator('#elements-content li', {hasText: '2 ticks'}).last().click();
  for (const [name, [open, textAfter]] of Object.entries(VIEWS)) {
    await open(opened);
    // Gives the view time to finish loading, so that the snapshot is not of a half-built state.
    await page.waitForTimeout(500);
    const place = await placeIn(page);
    // Four ticks make the frame come and go twice. The count goes from 2 to 6 to 10 and so on, so
    // each snapshot is taken at an even number, without the frame.
    for (let i = 0; i < 4; i++) {
      await tick();
      await page.waitForTimeout(150);
    }
    // A view that had stopped updating would keep its place too, so the last change must be
    // visible first. Hidden panels may hold the same text, hence the filter.
    await page.getByText(textAfter(ticks)).locator('visible=true').first().waitFor();
    await expect.poll(() => placeIn(page), {message: name}).toEqual(place);
  }
  expect(problems).toEqual([]);
});

test('a watched object can be read at the same place after each step', async () => {
  const site = await workbench.openSite(SITE);
  const {page, showView} = await workbench.open('rorezuvu_app', site, {
    panel: 'sources',
    settings: {'watch-expressions': ['clock.big']},
    context: {viewport: {width: 1280, height: 500}},
  });
  // The page pauses at the debugger statement, and count() then loops without end, so there is
  // always a next step.
  await site.evaluate('void setTimeout(() => { debugger; count(); })');
  await page.locator('.call-frame-item').first().waitFor();
  await showView('sources.watch');
  await page.locator('.watch-expression-object-header').click();
  const row = (text: RegExp) => page.locator('.object-properties-section li', {hasText: text});
  await row(/^key50: /).click();
  await row(/^v: 50/).waitFor();
  const {offsets} = await placeIn(page);
  // With nothing scrolled, the comparison at the end would prove nothing.
  expect(offsets).not.toEqual([]);
  // Each poll takes one step and then looks. The loop first writes 0, so the row matches from its
  // second round on, when v becomes 1.
  const step = async () => {
    await page.keyboard.press('F11');
    return row(/^key0: {v: [1-9]/).count();
  };
  await expect.poll(step, {interval: 200}).toBe(1);
  await expect.poll(async () => (await placeIn(page)).offsets).toEqual(offsets);
});
