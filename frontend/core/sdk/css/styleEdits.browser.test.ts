/*
 * Runs edits of styles against a real page and compares the sheet's text, or the style attribute,
 * with what each edit should have produced. The first test keeps a list of expected texts, one for
 * each state, then walks it backwards through the shared undo stack. The second checks how
 * previews and final edits group into undo steps, and that new rules get a sheet that is reused.
 * The objects under test are fetched once, so listeners must rebase them after each edit to keep
 * their ranges valid.
 */
import {beforeEach, expect, test} from 'vitest';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import type {CSSPropertyRule} from './CSSPropertyRule.ts';
import {CSSStyleRule} from './CSSStyleRule.ts';

beforeEach(() => {
  // The expected texts depend on this indent: a declaration added to the nested rule starts after
  // four spaces, two for each level.
  createSettings({'text-editor-indent': '  '});
  registerModels();
});

const SHEET = `#a {
  color: red;
  margin: 0 /* why */ 1px !important;
  content: "*/";
  &.on {
    top: 1px;
  }
}
@media (width > 1px) {
  div {
    left: 0;
    order: 1;
  }
}
@supports (top: 0) { @container box (width > 1px) { @scope (body) { .on { right: 0 } } } }
@keyframes turn { 50% { opacity: 0 } }
@property --p { syntax: "*"; inherits: true }
`;

test('consecutive edits produce exactly the expected text, and each can be undone', async () => {
  const {target, page} = await attachToPage({
    'index.html': `<html style="animation: turn 999s"><style>${SHEET}</style>
      <body style="container: box / inline-size; width: 90px"><div id="a" class="on" style="--p: 1"></div>`,
  });
  const node = await nodeOf(target, 'a');
  const model = node.domModel().cssModel();
  const matched = (await model.getMatchedStyles(node.id))!;
  // Matched styles may also come from something other than a style rule, such as the style
  // attribute. The empty array drops these.
  const rules = matched.nodeStyles().flatMap(({parentRule: rule}) => (rule instanceof CSSStyleRule ? rule : []));
  const ruleWith = (name: string) => rules.find(({style}) => style.hasActiveProperty(name))!;
  // Each rule is identified by a property that no other rule in the sheet sets at that point, so
  // the lookup doesn't depend on the cascade's order.
  const [outer, nested, inMedia, inScope] = ['color', 'top', 'left', 'right'].map(ruleWith);
  const root = await nodeOf(target, 'document.documentElement');
  const [keyframe] = (await model.getMatchedStyles(root.id))!.keyframes()[0].keyframes();
  const propertyRule = matched.getRegisteredProperty('--p')!.style().parentRule as CSSPropertyRule;
  // An edit moves all text after it. Without this, the next edit would be sent with a range from
  // before the last one. Changes reported without an edit give nothing to shift by, so they are
  // skipped.
  model.addEventListener('StyleSheetChanged', ({data: {edit}}) => {
    for (const rule of edit ? [...rules, keyframe, propertyRule] : []) {
      rule.rebase(edit!);
    }
  });
  const id = outer.styleSheetId!;
  const property = (rule: CSSStyleRule, name: string) =>
    rule.style.leadingProperties().find(found => found.name === name)!;
  const container = await inScope.containerQueries[0].getContainerForNode(node.id);
  expect(await container?.getContainerSizeDetails()).toEqual({
    queryAxis: 'inline-size',
    physicalAxis: 'Horizontal',
    width: '90px',
  });

  // Edits are functions because each has to read ranges and properties after the ones before it.
  // The order matters: `content` is disabled, then enabled again to show that its escaped `*\/` is
  // restored. When `margin` is disabled, its inner comment moves behind the new one and leaves a
  // space in its place, which makes three between `0` and `1px`.
  const edits: Array<[edit: () => Promise<unknown>, from: string, to: string]> = [
    [() => nested.style.newBlankProperty().setText('bottom: 2px', true), 'top: 1px;', 'top: 1px;\n    bottom: 2px;'],
    [() => property(outer, 'color').setText('color: blue; z-index: 1', true), 'red;', 'blue;\n  z-index: 1;'],
    [
      () => property(outer, 'margin').setDisabled(true),
      'margin: 0 /* why */ 1px !important;',
      '/* margin: 0   1px !important; */ /* why */',
    ],
    [() => property(outer, 'content').setDisabled(true), 'content: "*/";', '/* content: "*\\/"; */'],
    [() => property(outer, 'content').setDisabled(false), '/* content: "*\\/"; */', 'content: "*/";'],
    [() => outer.setSelectorText('#a,\nb'), '#a {', '#a,\nb {'],
    [() => property(nested, 'top').setText('', true), '    top: 1px;\n', ''],
    [() => model.setMediaText(id, inMedia.media[0].range!, 'screen'), '@media (width > 1px)', '@media screen'],
    [() => new Promise(done => property(inMedia, 'left').setValue('5px', true, true, done)), 'left: 0', 'left: 5px'],
    [() => model.setSupportsText(id, inScope.supports[0].range!, '(left: 10px)'), '(top: 0)', '(left: 10px)'],
    [
      () =>
        model.setContainerQueryText(
          id,
          inScope.containerQueries[0].range!,
          inScope.containerQueries[0].text.replace('1px', '20px'),
        ),
      'box (width > 1px)',
      'box (width > 20px)',
    ],
    [() => model.setScopeText(id, inScope.scopes[0].range!, '(html)'), '(body)', '(html)'],
    [() => inScope.setSelectorText('div.on'), '{ .on', '{ div.on'],
    [() => keyframe.setKeyText('from'), '50%', 'from'],
    [() => propertyRule.setPropertyName('--other'), '--p', '--other'],
    [() => model.addRule(id, 'i {}', TextRange.createFromLocation(0, 0)), '#a,', 'i {}#a,'],
    [() => property(inMedia, 'order').setDisabled(true), 'order: 1;', '/* order: 1; */'],
  ];
  const textInPage = () => model.getStyleSheetText(id);
  const texts = [SHEET];
  for (const [edit, from, to] of edits) {
    expect(await edit(), to).toBeTruthy();
    // Replaces the first occurrence only, so each `from` must first occur at the place that is
    // edited.
    texts.push(texts.at(-1)!.replace(from, to));
    expect(await textInPage()).toBe(texts.at(-1));
  }
  expect(await page.evaluate('getComputedStyle(a).left')).toBe('5px');
  expect(property(inMedia, 'left').valueRange()).toMatchObject({startLine: 12, startColumn: 10, endColumn: 13});
  expect(await model.originalStyleSheetText(outer.header()!)).toBe(SHEET);

  // A refused edit must not become an undo step.
  expect(await outer.setSelectorText('{')).toBe(false);
  // Starts with the text before the last edit and ends with the untouched sheet, which leaves
  // exactly one edit for the redo below to bring back.
  for (const text of texts.slice(0, -1).reverse()) {
    await DOMModelUndoStack.instance().undo();
    expect(await textInPage()).toBe(text);
  }
  await DOMModelUndoStack.instance().redo();
  expect(await textInPage()).toBe(texts[1]);
});

test('the steps of a drag are one step to undo, and a new rule goes to a sheet of its own', async () => {
  const {target, page} = await attachToPage({'index.html': '<p id="a" style="top: 1px !important">'});
  const node = await nodeOf(target, 'a');
  const model = node.domModel().cssModel();
  const {inlineStyle} = (await model.getInlineStyles(node.id))!;
  model.addEventListener('StyleSheetChanged', ({data}) => data.edit && inlineStyle.rebase(data.edit));
  // Previews are the entries with false. They belong to the major change that follows them, so
  // 3px, 4px and 5px form one step.
  for (const [value, isMajor] of [
    ['2px', true],
    ['3px', false],
    ['4px', false],
    ['5px', true],
  ] as const) {
    // Waits for the callback, so that the next value is written to a range that has already been
    // rebased.
    await new Promise(done => inlineStyle.propertyAt(0)!.setValue(value, isMajor, true, done));
  }
  const styles = [await page.evaluate('a.getAttribute("style")')];
  for (const _ of [1, 2]) {
    await DOMModelUndoStack.instance().undo();
    styles.push(await page.evaluate('a.getAttribute("style")'));
  }
  // The first undo skips the previewed values and goes from 5px to 2px. The second restores the
  // attribute as it was written, without the semicolon that editing added.
  expect(styles).toEqual(['top: 5px !important;', 'top: 2px !important;', 'top: 1px !important']);

  const header = (await model.requestViaInspectorStylesheet())!;
  // Asking again for the same frame must return the same header rather than create another sheet.
  expect(await model.requestViaInspectorStylesheet(node.frameId())).toBe(header);
  expect(await model.setStyleSheetText(header.id, 'p { order: 7 }', true)).toBeNull();
  expect(await page.evaluate('getComputedStyle(a).order')).toBe('7');
});
