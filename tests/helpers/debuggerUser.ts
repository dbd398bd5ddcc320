import type {Locator, Page} from 'playwright';
import {expect} from 'vitest';

/** What a developer does in the Sources panel and sees there, by mouse and keyboard alone. */
export function debuggerUser(page: Page) {
  const line = (text: string | RegExp) => page.locator('.cm-line:visible').filter({hasText: text}).first();
  const section = (name: string) => page.locator(`[jslog*="context: sources.${name}"]`);
  const textsOf = async (locator: Locator) =>
    (await locator.allInnerTexts()).map(text => text.replace(/\s+/g, ' ').trim());

  /** The middle of a word in a line. */
  async function pointAt(lineText: string | RegExp, word: string): Promise<[x: number, y: number]> {
    return line(lineText).evaluate((element, word) => {
      const walker = element.ownerDocument.createTreeWalker(element, 4);
      while (walker.nextNode()) {
        const index = walker.currentNode.textContent!.indexOf(word);
        if (index >= 0) {
          const range = element.ownerDocument.createRange();
          range.setStart(walker.currentNode, index);
          range.setEnd(walker.currentNode, index + word.length);
          const {x, y, width, height} = range.getBoundingClientRect();
          return [x + width / 2, y + height / 2];
        }
      }
      throw new Error(`No "${word}" in the line.`);
    }, word);
  }

  return {
    line,
    section,
    pointAt,
    /** Waits until the elements read so. */
    sees: (locator: Locator) => expect.poll(() => textsOf(locator)),
    stack: page.locator('.call-frame-item:visible .call-frame-title'),
    variables: section('scope-chain').locator('.name-and-value:visible'),
    watches: page.locator('.watch-expression-title'),
    message: page.locator('.paused-status'),

    async open(name: string) {
      await page.keyboard.press('Control+p');
      await page.locator('.filtered-list-widget-item').first().waitFor();
      await page.keyboard.type(name);
      await page.getByRole('option', {selected: true}).filter({hasText: name}).waitFor();
      await page.keyboard.press('Enter');
      await page.getByRole('tab', {name, selected: true}).waitFor();
    },

    async clickGutter(text: string | RegExp, options: Parameters<Locator['click']>[0] = {}) {
      await line(text).scrollIntoViewIfNeeded();
      const gutter = page.locator('.cm-lineNumbers:visible');
      const [row, column] = [(await line(text).boundingBox())!, (await gutter.boundingBox())!];
      await gutter.click({...options, position: {x: column.width / 2, y: row.y - column.y + row.height / 2}});
    },

    standsAt: (text: RegExp) =>
      expect
        .poll(() => page.locator('.cm-executionLine:visible').allTextContents())
        .toEqual([expect.stringMatching(text)]),

    runs: () => section('callstack').getByText('Not paused').waitFor(),

    inlineValues: (text: string | RegExp) =>
      expect.poll(() =>
        line(text)
          .locator('.cm-variableValues')
          .evaluateAll(all => all.map(({shadowRoot}) => shadowRoot!.textContent).join()),
      ),

    choose: (label: string) => page.locator('.soft-context-menu-item').filter({hasText: label}).first().click(),

    /** In the drawer, which stays open. The runtime gets this after all that the panel has sent before. */
    async evaluate(expression: string) {
      const prompt = page.getByRole('textbox', {name: 'Console prompt'});
      if (!(await prompt.isVisible())) {
        await page.keyboard.press('Escape');
      }
      await prompt.click();
      await page.keyboard.insertText(expression);
      await page.keyboard.press('Enter');
    },

    async addWatch(expression: string) {
      await page.getByRole('button', {name: 'Add watch expression'}).click();
      await page.locator('.watch-expression-editing').waitFor();
      await page.keyboard.insertText(expression);
    },
  };
}
