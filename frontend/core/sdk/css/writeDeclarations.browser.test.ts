/*
 * Checks that edits of declarations among nested rules give the right text, that the page's live
 * rules agree with that text, and that every edit can be undone. A helper opens a page with one
 * linked sheet and wraps each edit in the same checks, with a preview and its reversal before the
 * real change. Tests feed it fixed sheets and then generated ones, keeping each text so that undo
 * can be compared step by step. The last test changes the sheet through a separate protocol
 * session to see that stale styles are refused.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Text} from '#models/text_utils/Text.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import type {CSSProperty} from './CSSProperty.ts';
import type {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';

beforeEach(() => {
  createSettings({'text-editor-indent': '  '});
  registerModels();
  // The stack is shared, so steps left by an earlier test could otherwise be undone in this one.
  DOMModelUndoStack.instance({forceNew: true});
});

type Pick = <T>(list: readonly T[]) => T;

/**
 * Gives the same choices for the same seed, so a failing case can be repeated. Inserting or
 * removing a call shifts all choices after it. With seed 1000 the state becomes 16807000, which
 * leaves 1 when divided by 3, so a list of three yields its second entry. The seed must not be 0,
 * as the state would stay there.
 */
function createPick(seed: number): Pick {
  let state = seed;
  return list => {
    state = (state * 16807) % 2147483647;
    return list[state % list.length];
  };
}

/** The body of a rule. Each declaration has a number of its own, by which a wrong one would show. */
function createBody(pick: Pick, nextNumber: () => number, blank: string, depth = 0): string {
  // Not all of these are valid: `order` doesn't take a length, while `--p` accepts nearly
  // anything. So blocks without a single valid declaration come up as well.
  const declaration = (): string => `${pick(['top', 'width', 'order', '--p'])}:${blank}${nextNumber()}px;`;
  const piece = pick([
    () => '',
    declaration,
    declaration,
    () => `/* ${declaration()} */`,
    () => `${pick(['& b', '&.x', '@media all'])}${blank}{${createBody(pick, nextNumber, blank, depth + 1)}}`,
  ]);
  // From the third level down only declarations are made, which ends the recursion.
  const pieces = Array.from({length: pick([1, 2, 3, 4])}, () => (depth < 3 ? piece() : declaration()));
  return blank + pieces.join(blank) + blank;
}

/** A text without the white space and semicolons that an edit may change. */
const essence = (css: string): string =>
  css
    .replace(/\s+/g, '')
    .replace(/;+/g, ';')
    .replace(/(?<=[{}]|\*\/);|;(?=\}|\/\*)/g, '');

/** The rules that the page has, and those that it would read from the sheet's text. */
const RULES = `[document.styleSheets[0], new CSSStyleSheet()].map(sheet => {
  sheet.ownerNode ?? sheet.replaceSync(TEXT);
  return [...sheet.cssRules].map(rule => rule.cssText).join('\\n');
})`;

/** A page whose only sheet is edited through its model. */
async function openSheet() {
  const {target, page} = await attachToPage({
    'index.html': '<!doctype html><link rel="stylesheet" href="a.css"><p id="t" class="x"><b>text</b></p>',
    'a.css': 'p {}',
  });
  // The paragraph matches both `p` and `.x`, the selectors used for outer rules. The `b` inside it
  // gives `& b` something to match without adding to the paragraph's own styles.
  const node = await nodeOf(target, 't');
  const model = node.domModel().cssModel();
  // A length of 0 keeps the wait going. Once there are headers, the expression yields the list
  // itself.
  const [{id}] = await vi.waitUntil(() => model.styleSheetHeaders().length && model.styleSheetHeaders());
  const readText = async (): Promise<string> => (await model.getStyleSheetText(id))!;
  let styles: CSSStyleDeclaration[] = [];
  // Only the styles fetched last are kept up to date. One from an earlier fetch has stale ranges
  // and must not be edited.
  model.addEventListener('StyleSheetChanged', ({data: {edit}}) => {
    for (const style of edit ? styles : []) {
      style.parentRule!.rebase(edit!);
    }
  });
  return {
    page,
    readText,
    setSheet: (text: string) => model.setStyleSheetText(id, text, true),
    async fetchStyles(): Promise<CSSStyleDeclaration[]> {
      // Drops styles that have no rule or no range in a sheet, since the checks below need both.
      styles = (await model.getMatchedStyles(node.id))!
        .nodeStyles()
        .filter(({parentRule, range}) => parentRule && range);
      return styles;
    },
    /** Previews something else first, then writes the text in place of a declaration. Returns the sheet's new text. */
    async edit(style: CSSStyleDeclaration, index: number, newText: string): Promise<string> {
      // Called anew before each write, because the preview and its reversal may leave an earlier
      // property object behind. An index past the last declaration stands for a new, blank one,
      // whose empty name also tells `setText` not to overwrite.
      const find = (): CSSProperty => style.leadingProperties()[index] ?? style.newBlankProperty(index);
      const {name, text = '', range} = find();
      const old = await readText();
      const message = `${JSON.stringify(old)}: ${JSON.stringify(text)} becomes ${JSON.stringify(newText)}`;
      await find().setText('left: 8px;', false, Boolean(name));
      await style.revert();
      // Reverting a preview has to restore the text to the character, not just in essence.
      expect(await readText(), message).toBe(old);
      expect(await find().setText(newText, true, Boolean(name)), message).toBe(true);
      const current = await readText();
      // The added semicolons spare the test from knowing whether the range includes one. For
      // `p{top:1px;& b{top:0}}` and `top: 2px;`, both sides come down to `p{top:2px;&b{top:0}}`.
      expect(essence(current), message).toBe(essence(new Text(old).replaceRange(range!, `;${newText};`)));
      // The page's sheet has an owner node and is left as it is; the constructed one has none and
      // is filled with the text. Differing rules mean that the page changed another rule than the
      // text shows. The function as replacement keeps `$` in the text from being read as a
      // pattern.
      const [inPage, inText] = await page.evaluate(RULES.replace('TEXT', () => JSON.stringify(current)));
      expect(inPage, message).toBe(inText);
      return current;
    },
    async expectUndo(text: string): Promise<void> {
      await DOMModelUndoStack.instance().undo();
      expect(await readText()).toBe(text);
    },
  };
}

test('each kind of block among nested rules can lose its declarations and get new ones', async () => {
  const {setSheet, fetchStyles, edit, expectUndo} = await openSheet();
  for (const sheet of [
    'p{top:1px;& b{top:0}}',
    'p{& b{top:0}}p{top:1px;& b{top:0}}',
    'p{& b{top:0}top:1px}',
    'p{@media all{top:1px}}',
    'p{& b{}&.x{@media all{}}}p{top:1px}p{}',
  ]) {
    await setSheet(sheet);
    const texts = [sheet];
    // Goes through the states that make a block hard to find again: disabled, invalid (`3pxx`) and
    // empty, with valid ones between them to show that it recovers.
    for (const newText of ['top: 2px;', '/* top: 2px; */', 'top: 3px;', 'top: 3pxx;', 'top: 4px;', '']) {
      // Fetched anew each time, and found by its text rather than its parsed properties, so a
      // disabled or invalid `top` still counts.
      const style = (await fetchStyles()).find(each => /top/.test(each.cssText ?? ''))!;
      texts.push(await edit(style, 0, newText));
    }
    for (const text of texts.slice(0, -1).reverse()) {
      await expectUndo(text);
    }
  }
});

test('random edits among nested rules change what they should, in text and page, and can be taken back', async () => {
  const {setSheet, fetchStyles, edit, expectUndo} = await openSheet();
  for (let seed = 1; seed <= 8; seed++) {
    const pick = createPick(seed * 1000);
    let count = 0;
    const blank = pick(['', ' ', '\n']);
    // The counter runs on through both rules, so no number occurs twice in the sheet.
    const createRule = (): string => `${pick(['p', '.x'])}${blank}{${createBody(pick, () => ++count, blank)}}`;
    const texts = [createRule() + blank + createRule()];
    await setSheet(texts[0]);
    for (let step = 0; step < 4; step++) {
      const style = pick(await fetchStyles());
      const declarations = style.leadingProperties();
      // The extra index, equal to the number of declarations, asks for a new one at the end of the
      // block.
      const index = pick([...declarations.keys(), declarations.length]);
      const {name, text = '', disabled} = declarations[index] ?? {};
      const toggled = disabled ? text.slice(2, -2) : `/* ${text} */`;
      // Toggling is listed twice to be drawn more often. `7pxx` and `x: y;` are invalid on
      // purpose.
      const newText = pick(name ? ['', toggled, toggled, `${name}: 7px;`, `${name}: 7pxx;`] : ['left: 7px;', 'x: y;']);
      const current = await edit(style, index, newText);
      // An edit that leaves the text as it was adds no entry, so the list stays in step with the
      // undo stack.
      if (current !== texts.at(-1)) {
        texts.push(current);
      }
    }
    for (const text of texts.slice(0, -1).reverse()) {
      await expectUndo(text);
    }
  }
});

test('a preview in an empty rule leaves alone what another inspector has put in its place', async () => {
  const {page, readText, setSheet, fetchStyles} = await openSheet();
  await setSheet('b {}\np {}');
  const [style] = (await fetchStyles()).filter(({cssText}) => cssText === '');
  // A length without a unit is invalid here, so the rule still has no valid declaration after both
  // previews.
  expect(await style.setText('top: 1', false)).toBe(true);
  expect(await style.setText('top: 12', false)).toBe(true);
  expect(await readText()).toBe('b {}\np {top: 12}');

  await page.send('DOM.enable');
  await page.send('CSS.enable');
  const {root} = await page.send('DOM.getDocument');
  const {nodeId} = await page.send('DOM.querySelector', {nodeId: root.nodeId, selector: '#t'});
  const {matchedCSSRules} = await page.send('CSS.getMatchedStylesForNode', {nodeId});
  const {styleSheetId} = matchedCSSRules.at(-1).rule.style;
  const text = 'b {}\ni {left: 3}';
  // The new text fits the old range by chance: `i {` is as long as `p {`, and `left: 3` as long as
  // `top: 12`. Only a comparison of the text shows that the block is a different one.
  await page.send('CSS.setStyleSheetText', {styleSheetId, text});
  await style.cssModel().getMatchedStyles(style.cssModel().domModel().existingDocument()!.documentElement!.id);
  for (const [newText, majorChange] of [
    ['top: 12p', false],
    ['top: 12px', true],
  ] as const) {
    // Both the preview and the final, valid change must be refused, and the other inspector's text
    // must stay as it is.
    expect(await style.setText(newText, majorChange)).toBe(false);
    expect(await readText()).toBe(text);
  }
});
