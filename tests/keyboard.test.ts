/*
 * Drives the program by keyboard alone and looks at where the focus is. One test presses Tab
 * through each listed panel and collects the stops that have no name or are covered; the others
 * check that typing reaches the right field after Escape and after a reload. The function that
 * describes the focus runs inside the page, the rest in the test's process.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

const PANELS = ['elements', 'console', 'sources', 'network', 'timeline', 'heap-profiler', 'resources', 'layers'];

interface Stop {
  position: string;
  name: string;
  isVisible: boolean;
}

/** What has the focus; null once the focus has left the page. */
function focusedElement(): Stop | null {
  // This function is sent to the page as text, so it can use nothing else from this module.
  // `activeElement` names only the host of a shadow tree, so the loop goes down to the element
  // that really has the focus.
  let element = document.activeElement;
  while (element?.shadowRoot?.activeElement) {
    element = element.shadowRoot.activeElement;
  }
  if (!element || element === document.body) {
    return null;
  }
  // Text as a reader would get it: a slot stands for what is assigned to it, a label replaces the
  // content below it, and a shadow tree replaces the element's own children.
  const textOf = (node: Node): string => {
    if (node instanceof HTMLSlotElement && node.assignedNodes().length) {
      return node.assignedNodes().map(textOf).join('');
    }
    const {ariaLabel = null, shadowRoot = null} = node instanceof Element ? node : {};
    return ariaLabel ?? (node instanceof Text ? node.data : [...(shadowRoot ?? node).childNodes].map(textOf).join(''));
  };
  const labels = [...((element as HTMLInputElement).labels ?? []), ...(element.ariaLabelledByElements ?? [])];
  const {x, y, width, height} = element.getBoundingClientRect();
  // Looks for the innermost element at the point, then climbs from it through parents and shadow
  // hosts. Reaching the focused element means that it, or something within it, is what one sees
  // there.
  const isOnTop = (left: number, top: number): boolean => {
    let hit = document.elementFromPoint(left, top);
    while (hit?.shadowRoot) {
      const inner: Element | null = hit.shadowRoot.elementFromPoint(left, top);
      if (!inner || inner === hit) {
        break;
      }
      hit = inner;
    }
    for (let node: Node | null = hit; node; node = node.parentNode ?? (node as ShadowRoot).host ?? null) {
      if (node === element) {
        return true;
      }
    }
    return false;
  };
  // One free point of three is enough, so a partly covered element passes. With x = 20 and a width
  // of 100 they lie at 70, 30 and 110, at half the height.
  return {
    position: `${element.localName}.${element.className} at ${Math.round(x)},${Math.round(y)}`,
    name: [element, ...labels].map(textOf).join('').trim() || element.getAttribute('title') || '',
    isVisible: [0.5, 0.1, 0.9].some(part => isOnTop(x + width * part, y + height / 2)),
  };
}

/** From the top of the page to its end, where Tab leaves it. */
async function stopsOfTab(page: Page): Promise<Stop[]> {
  // The limit of 200 turns a focus that goes round in circles into an error that names the last
  // stop.
  const toTheEnd = async (): Promise<Stop[]> => {
    const stops: Stop[] = [];
    while (stops.length < 200) {
      await page.keyboard.press('Tab');
      const stop = await page.evaluate(focusedElement);
      if (!stop) {
        return stops;
      }
      stops.push(stop);
    }
    throw new Error(`Tab does not leave ${stops.at(-1)?.position}`);
  };
  // The first round starts wherever the focus happens to be and only brings it out of the page.
  // The second then begins at the top, and its stops are the result.
  await toTheEnd();
  return await toTheEnd();
}

test('Tab goes through every panel, and each stop is on screen and has a name', async () => {
  const {page, showView} = await workbench.open('rorezuvu_app', await workbench.openSite('basic'));
  const faults: string[] = [];
  for (const panel of PANELS) {
    await showView(panel);
    // Each attempt of the poll overwrites this, so the stops judged below are those of the attempt
    // that found at least five.
    let stops: Stop[] = [];
    // A panel that is still loading may take the focus away from its beginning.
    await expect.poll(async () => (stops = await stopsOfTab(page)).length).toBeGreaterThan(4);
    faults.push(
      ...stops.filter(({name, isVisible}) => !name || !isVisible).map(stop => `${panel}: ${JSON.stringify(stop)}`),
    );
  }
  expect(faults).toEqual([]);
}, 120_000);

test('Escape in the Console opens the drawer, and typing goes on in the prompt, also after a reload', async () => {
  const {page, problems} = await workbench.open('rorezuvu_app', await workbench.openSite('basic'), {panel: 'console'});
  const results = page.locator('.console-user-command-result');
  await page.getByRole('textbox', {name: 'Console prompt'}).click();
  await page.keyboard.press('Escape');
  await page.keyboard.type('6 * 7');
  await page.keyboard.press('Enter');
  await results.getByText('42').waitFor();

  await page.reload();
  await started(page);
  await page.locator('.drawer-tabbed-pane').waitFor();
  await page.getByRole('textbox', {name: 'Console prompt'}).waitFor();
  // No click comes before this, so the keys arrive only if the prompt has the focus by itself. The
  // result differs from the earlier 42, so an old row cannot pass for it.
  await page.keyboard.type('5 * 7');
  await page.keyboard.press('Enter');
  await results.getByText('35').waitFor();
  expect(problems).toEqual([]);
});

test.each([
  ['rorezuvu_app', 'Console prompt', 'elements'],
  // Here the Console is the first panel, and so also above the drawer.
  ['js_app', 'Console prompt', undefined],
  ['rn_keldra', 'Filter', 'network'],
])('after a reload of %s with an open drawer, the keys go to: %s', async (entry, field, panel) => {
  // The other two entry pages are opened without any target.
  const target = entry === 'rorezuvu_app' ? await workbench.openSite('basic') : null;
  const {page} = await workbench.open(entry, target, {panel});
  // Both locators must match the same element, so this waits for the focus and not merely for the
  // field.
  const focused = (name: string) => page.getByRole('textbox', {name}).and(page.locator(':focus')).waitFor();
  await page.locator('.panel').first().waitFor();
  await page.keyboard.press('Escape');
  await page.locator('.drawer-tabbed-pane').waitFor();
  await focused('Console prompt');
  await page.reload();
  await started(page);
  await focused(field);
});
