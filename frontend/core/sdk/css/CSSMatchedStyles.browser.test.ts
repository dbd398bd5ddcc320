/*
 * Compares the cascade that `CSSMatchedStyles` works out with what a real page does. The tests
 * load HTML into a page, fetch the matched styles of a node and check which declarations are
 * active and what variables and keywords lead to. Some share `FIXTURE` through `inspect`, others
 * bring a small page of their own, partly through `activeNames`. Where possible the expected value
 * is read from the page with `getComputedStyle` instead of being written down.
 */
import {beforeEach, expect, test} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import type {CSSMatchedStyles} from './CSSMatchedStyles.ts';
import type {CSSProperty} from './CSSProperty.ts';
import type {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';
import type {CSSStyleRule} from './CSSStyleRule.ts';

// Settings and models have to be registered before a test attaches to its page.
beforeEach(() => {
  createSettings();
  registerModels();
});

/** Values are written the way the engine computes them, and no two declarations of a property have the same value. */
const FIXTURE = `<!doctype html><style>
  @layer low, high;
  @layer high { #a { z-index: 1 !important; order: 1; flex-grow: 1 !important } }
  @layer low { #a#a { z-index: 2 !important; order: 2; flex-shrink: 2 } }
  @layer { #a { tab-size: 1 !important } }
  @layer { #a { tab-size: 2 !important } }
  #a { line-height: 1px !important; line-height: 2px !important; z-index: 3 !important; flex-shrink: 3; opacity: 0.1 !important; opacity: 0.2; orphans: 9; orphans: nonsense }
  div#a { opacity: 0.3; margin: 1px 2px; margin-top: 3px; padding-left: 4px; border-top: 7px solid }
  div { margin-left: 5px !important; padding: 6px; cursor: wait; border-top-width: 8px }
  body { letter-spacing: 1px !important; word-spacing: 2px; font: italic 20px serif; column-gap: 9px; color: rgb(0, 0, 1) }
  section { letter-spacing: 3px; font-size: 21px; & > #a { row-gap: 1px; @media (width > 1px) { row-gap: 2px } } }
  @media print { #a { widows: 5 } }
  @starting-style { div#a#a { orphans: 7 } }
  #a::before { content: "x"; top: 1px !important; left: 2px } div#a::before { top: 3px; left: 4px }
  #a::first-line { word-spacing: 8px } div::first-line { word-spacing: 9px }
  body::selection { background-color: rgb(0, 0, 2); color: rgb(0, 0, 3) } #a::selection { color: rgb(0, 0, 4) }
  #a::highlight(one), #a::highlight(two) { color: rgb(0, 0, 5) }
  input { display: flex !important }

  @property --own { syntax: "<length>"; inherits: false; initial-value: 11px }
  body { --base: 1px; --derived: var(--base); --own: 12px; --off: 1px; --kept: var(--base) }
  #a { --base: 2px !important; --sum: var(--base) var(--derived); --x: var(--y); --y: var(--x, 1px); --self: var(--self, 1px);
    --after: var(--x, 3px); --broken: var(--x); --deep: var(--no, var(--nor, 4px)); --off: initial; --on: var(--off, 5px);
    --kept: inherit; --registered: var(--own); --flag: 1px!important; --typed: rgb(0, 0, 1) !important/* why */; text-indent: var(--deep); outline-offset: var(--broken, var(--derived)) }

  @property --typed { syntax: "<color>"; inherits: false; initial-value: rgb(0, 0, 2) }
  #a#a { --flag: 2px; --typed: rgb(0, 0, 3); margin-bottom: var(--flag); outline-color: var(--typed) }

  #v { --own: 13px; --size: 14px; --kept: 15px; color: rgb(0, 0, 6) }
  #v::before { content: "x"; --size: 16px; --kept: inherit; top: var(--base); left: var(--own); right: var(--size); bottom: var(--kept); color: inherit }
  #v::selection { color: var(--ink) } #v { --ink: rgb(0, 0, 7) }
  @keyframes grow { to { order: 1 } } #v { animation: grow 1s }
  #v::first-line { word-spacing: var(--size) }

  p { margin-top: revert; color: inherit; left: revert-layer } @layer low { p { left: 1px } }
</style>
<section><div id="a" style="flex-grow: 2 !important; cursor: help"></div></section>
<section id="v">text</section><input id="hidden" type="hidden"><p id="p"></p>
<div id="host" style="order: 3 !important; z-index: 4"><template shadowrootmode="open">
  <style>:host { order: 4 !important; z-index: 5; padding-top: 7px !important } slot { word-spacing: 6px }</style><slot></slot>
</template><b id="slotted"></b></div>
<style>div::part(knob) { order: 1; z-index: 1 !important; tab-size: 1 !important; orphans: 9 }</style>
<div id="dial"><template shadowrootmode="open">
  <i id="knob" part="knob" style="order: 2; z-index: 2; tab-size: 2 !important; orphans: 8 !important"></i>
</template></div><script>knob = dial.shadowRoot.firstElementChild</script>`;

/** The active declarations of a longhand, whether written or derived from a shorthand. */
function winners(matched: CSSMatchedStyles, styles: CSSStyleDeclaration[], name: string): CSSProperty[] {
  // Returns a list and not the first hit, so that two active declarations of one longhand make a
  // comparison with a single value fail.
  return styles
    .flatMap(style => style.allProperties())
    .filter(property => property.name === name && matched.propertyState(property) === 'Active');
}

async function inspect() {
  const {target, page} = await attachToPage({'index.html': FIXTURE});
  // Fetches a new snapshot on each call, so an edit in one test step doesn't show in an object
  // obtained earlier.
  const matchedOf = async (id: string) => {
    const node = await nodeOf(target, id);
    return (await node.domModel().cssModel().getMatchedStyles(node.id))!;
  };
  // The id is used as a bare variable name, which the page resolves to the element. That doesn't
  // work for ids inside a shadow tree, so the fixture's script assigns `knob` itself. An empty
  // pseudo stays empty and reads the element, while `before` turns into `::before`.
  const computed = (id: string, name: string, pseudo = '') =>
    page.evaluate(`getComputedStyle(${id}, '${pseudo && `::${pseudo}`}').getPropertyValue('${name}')`);
  return {matchedOf, computed};
}

/** The names of the declarations that the page applies, by descending precedence of their rules. */
async function activeNames(html: string): Promise<(id: string) => Promise<string[]>> {
  const {target} = await attachToPage({'index.html': `<!doctype html>${html}`});
  // Shorthands are listed under their own name here, not as their longhands, so `margin: 0`
  // appears as `margin`.
  return async id => {
    const node = await nodeOf(target, id);
    const matched = (await node.domModel().cssModel().getMatchedStyles(node.id))!;
    return matched
      .nodeStyles()
      .flatMap(style => style.leadingProperties())
      .filter(property => matched.propertyState(property) === 'Active')
      .map(({name}) => name);
  };
}

test('declarations for a side of the text compete with those for the same side of the box', async () => {
  const activeOf = await activeNames(`<style>
    p { margin-inline-start: 1px; padding-inline: 2px; inset-inline-end: 3px; left: 4px } p { margin-right: 5px; padding-inline-end: 6px }
    #zero { margin: 0 }</style><p id="arabic" dir="rtl"></p><p id="zero"></p>`);
  const ofUserAgent = ['display', 'unicode-bidi'];
  // In right-to-left text the start is on the right. So `margin-right: 5px` beats
  // `margin-inline-start: 1px`, and `left: 4px` beats `inset-inline-end: 3px`. `padding-inline:
  // 2px` loses its left side to the 6px but stays active for the right one. The last three names
  // come from the browser's own rule for paragraphs, whose start margin is overridden as well.
  expect((await activeOf('arabic')).filter(name => !/display|direction|bidi/.test(name))).toEqual([
    ...['margin-right', 'padding-inline-end', 'padding-inline', 'left'],
    ...['margin-block-start', 'margin-block-end', 'margin-inline-end'],
  ]);
  // In left-to-right text the inline end is the right side, so `inset-inline-end` and `left` don't
  // compete and both are active. `margin: 0` has the more specific selector and beats the margins
  // of both `p` rules.
  const ownNames = ['margin', 'padding-inline-end', 'padding-inline', 'inset-inline-end', 'left'];
  expect(await activeOf('zero')).toEqual([...ownNames, ...ofUserAgent]);
});

test('"all" overrides every earlier declaration but those that it does not set', async () => {
  const activeOf = await activeNames(`<style>
    body { color: red; --own: 1px }
    p { order: 1; margin: 2px; top: 3px !important; --x: 4px }
    p { left: 5px; all: unset; width: 6px }
    #strong { all: initial !important; height: 7px; bottom: 8px !important }</style><p id="plain"></p><p id="strong"></p>
    <style>@layer { i { order: 2; top: 3px } } i { left: 1px } #page { all: revert } #layer { all: revert-layer }</style>
    <i id="page"></i><i id="layer"></i>`);
  // `all: unset` removes `order`, `margin` and the `left` written before it. `width` comes later,
  // `top` is important, and `all` sets neither variables nor `unicode-bidi`. The color of the body
  // stays active because unset makes an inherited property inherit.
  expect(await activeOf('plain')).toEqual(['all', 'width', 'top', '--x', 'unicode-bidi', 'color', '--own']);
  // An important `all` also beats the later but normal `height` and the important `top` of the
  // less specific rule. `bottom` is important and comes later, so it stays. The color of the body
  // is gone, because `initial` doesn't inherit.
  expect(await activeOf('strong')).toEqual(['all', 'bottom', '--x', 'unicode-bidi', '--own']);
  // `revert` goes back behind all of the page's own rules, which leaves the browser's italics and
  // the inherited values.
  expect(await activeOf('page')).toEqual(['all', 'font-style', 'color', '--own']);
  // `revert-layer` goes back just one layer: `left: 1px` is outside any layer, like the `all`, and
  // falls away, while `order` and `top` from the layer come into force.
  expect(await activeOf('layer')).toEqual(['all', 'order', 'top', 'font-style', 'color', '--own']);
});

test('what a value goes back to or inherits is active too, and a shorthand only with one of its longhands', async () => {
  const activeOf = await activeNames(`<style>
    @layer low { i { order: 1; margin: 2px; top: 3px } }
    body { color: red; word-spacing: 1px; letter-spacing: 1px }
    i { order: 4; order: revert-layer !important; margin: revert-layer; top: 5px }
    #layer { color: inherit; letter-spacing: unset; word-spacing: 2px }
    b { left: 1px } b { left: 2px; -webkit-margin-start: 3px } #rule { left: revert-rule; margin-left: 4px }
    s { margin: 1px !important; margin-inline: 2px } </style><i id="layer"></i><b id="rule"></b><s id="sides"></s>`);
  // The second `order` and `margin` are those in the layer, to which `revert-layer` leads. The
  // `top` there is missing because `top: 5px` replaces it.
  const own = ['color', 'letter-spacing', 'word-spacing', 'order', 'margin', 'top', 'order', 'margin'];
  // The body's `color` and `letter-spacing` are inherited through `inherit` and `unset`. Its
  // `word-spacing` is not, since the element sets 2px itself.
  expect(await activeOf('layer')).toEqual([...own, 'font-style', 'color', 'letter-spacing']);
  // The last `left` is the one that `revert-rule` falls back to. `-webkit-margin-start` is absent
  // because it means the same side as `margin-left`.
  expect((await activeOf('rule')).slice(0, 3)).toEqual(['left', 'margin-left', 'left']);
  // `margin-inline` loses both of its sides to the important `margin`, so the shorthand isn't
  // active either.
  expect((await activeOf('sides')).slice(0, 2)).toEqual(['margin', 'text-decoration']);
});

// Both the section and the paragraph have the class `x`, so one rule can apply to the node and to
// its ancestor at once. The cases combine that with missing variables, keywords and `all`.
test('a declaration is active exactly if changing it changes the element', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<!doctype html><style></style><body><section class="x"><p id="t" class="x">text',
  });
  const node = await nodeOf(target, 't');
  for (const css of [
    'body { color: red } #t { color: var(--missing) }',
    'body { color: red } #t { color: var(--missing, blue) }',
    'body { --empty: ; font-family: one } section { font-family: two } #t { font-family: var(--empty) }',
    'body { color: red } section { --length: 1px; color: var(--length) }',
    'body { font: 9px one } #t { font: var(--missing) }',
    'body { --font: 9px two; font-family: one } #t { font: var(--font) }',
    '.x { color: red } body { color: blue } #t { color: inherit }',
    '.x { color: red } body { color: blue } #t { color: lime }',
    '.x { color: red } section { color: blue } #t { color: inherit }',
    '* { color: red } section { color: inherit } #t { color: var(--missing) }',
    'body { color: red } p { color: revert-layer } @layer { #t { color: var(--missing) } }',
    '* { color: red } body { color: blue } body * { all: unset }',
    'section { color: red } section.x { all: unset } body { color: blue }',
    'body { color: red } section { color: blue; all: revert }',
    'body { color: red } section { all: initial }',
  ]) {
    // Tries each rule in the page: it overwrites the color and font family that the rule sets,
    // looks whether the paragraph's computed values change, and restores the text. `olive` serves
    // for both, being a valid color and a valid font name. Iterating a style yields longhands, so
    // `font` and `all` are covered too. Rules inside a layer are unpacked first, as the layer
    // itself has no style.
    const changing = await page.evaluate(`(() => {
      const sheet = document.querySelector('style');
      sheet.textContent = ${JSON.stringify(css)};
      const read = () => getComputedStyle(t).color + getComputedStyle(t).fontFamily;
      const before = read();
      const rules = [...sheet.sheet.cssRules].flatMap(rule => (rule.style ? rule : [...rule.cssRules]));
      return rules.filter(({style}) => {
        const text = style.cssText;
        for (const name of [...style].filter(name => /^(color|font-family)$/.test(name))) {
          style.setProperty(name, 'olive');
        }
        const changes = read() !== before;
        style.cssText = text;
        return changes;
      }).map(rule => rule.selectorText).sort();
    })()`);
    const matched = (await node.domModel().cssModel().getMatchedStyles(node.id))!;
    // Variables and `all` are left out because the page is probed for the color and the font
    // family alone.
    const isActive = (property: CSSProperty) =>
      !/^(--|all$)/.test(property.name) && matched.propertyState(property) === 'Active';
    // The browser's own rules can't be changed by the probe, so just the page's regular rules are
    // compared.
    const active = matched
      .nodeStyles()
      .filter(style => style.parentRule?.isRegular() && style.leadingProperties().some(isActive));
    const selectors = active.map(style => (style.parentRule as CSSStyleRule).selectorText());
    // Both lists are sorted, since the order doesn't matter here. The soft check carries the CSS
    // as its message and lets the remaining cases run.
    expect.soft(selectors.sort(), css).toEqual(changing);
  }
});

test('the active declaration gives the value that the page computes', async () => {
  const {matchedOf, computed} = await inspect();
  // Each entry names an element, a pseudo-element or none, and the properties to compare. For
  // `z-index` on `a`, three important declarations compete: 1 in layer `high`, 2 in layer `low`
  // and 3 outside. Importance turns the order of layers around, so 2 wins. For the normal `order`
  // the later layer wins with 1.
  const cases = [
    [
      'a',
      '',
      'z-index order flex-grow flex-shrink tab-size opacity orphans cursor row-gap text-indent outline-offset --flag --typed',
    ],
    ['a', '', 'line-height'],
    ['a', '', 'margin-top margin-right margin-left padding-left padding-top border-top-width display'],
    ['a', '', 'letter-spacing word-spacing font-size font-style color'],
    ['a', 'before', 'top left content'],
    ['a', 'first-line', 'word-spacing'],
    ['a', 'selection', 'color background-color'],
    ['v', 'before', 'top left right bottom'],
    ['v', 'selection', 'color'],
    ['v', 'first-line', 'word-spacing'],
    ['hidden', '', 'display'],
    ['host', '', 'order z-index padding-top'],
    ['slotted', '', 'word-spacing cursor'],
    ['knob', '', 'order z-index tab-size orphans'],
  ] as const;
  for (const [id, pseudo, names] of cases) {
    const matched = await matchedOf(id);
    for (const name of names.split(' ')) {
      // The priority is cut off first, since the page reports computed values without it.
      const values = winners(matched, pseudo ? matched.pseudoStyles(pseudo) : matched.nodeStyles(), name).map(
        property =>
          property.parseExpression(property.valueWithoutImportant(), matched, null)?.getComputedPropertyValueText(),
      );
      // Expects exactly one winner: an empty list, or two values, fails as well.
      expect.soft(values, `${id} ${pseudo} ${name}`).toEqual([await computed(id, name, pseudo)]);
    }
  }

  const matched = await matchedOf('a');
  // The gap is set on the body and isn't inherited, so nothing is active for the node.
  expect(winners(matched, matched.nodeStyles(), 'column-gap')).toEqual([]);
  // One rule names both highlights in its selector list, and each gets its own entry.
  expect([...matched.customHighlightPseudoNames()].sort()).toEqual(['one', 'two']);
  const slotted = await matchedOf('slotted');
  const ancestors = new Set(slotted.inheritedStyles().map(style => slotted.nodeForStyle(style)?.nodeName()));
  // A slotted element inherits from its slot and not from its parent. From the slot the way leads
  // past the shadow root straight to the host.
  expect([...ancestors].slice(0, 3)).toEqual(['SLOT', 'DIV', 'BODY']);
});

test('variables compute as in the page', async () => {
  const {matchedOf, computed} = await inspect();
  const matched = await matchedOf('a');
  const [style] = matched.nodeStyles();
  const names = matched.availableCSSVariables(style).filter(name => name !== '--off');
  // Guards the loop below, which would pass without checking anything if no names were found.
  expect(names).toHaveLength(15);
  for (const name of names) {
    // The page gives an empty text for an invalid variable, such as `--x` and `--y`, which refer
    // to each other. `--derived` is computed on the body, where `--base` is 1px, so `--sum`
    // becomes `2px 1px` although `--base` is 2px on the element. `--registered` gets 11px, because
    // `--own` is registered as not inheriting.
    expect.soft(matched.computeCSSVariable(style, name)?.value ?? '', name).toBe(await computed('a', name));
  }
  const animated = await matchedOf('v');
  const [keyframe] = animated.keyframes()[0].keyframes();
  // A keyframe's style is not part of the node's cascade but sees its variables, here `--size:
  // 14px`.
  expect(animated.computeCSSVariable(keyframe.style, '--size')?.value).toBe('14px');
});

test('a CSS-wide keyword leads to the declaration that it stands for, and an edited selector is tested anew', async () => {
  const {matchedOf} = await inspect();
  const matched = await matchedOf('p');
  const style = matched.nodeStyles().find(candidate => candidate.hasActiveProperty('color'))!;
  const sourceOf = (name: string) =>
    matched.resolveGlobalKeyword(style.getActiveProperty(name)!, style.getPropertyValue(name))?.value;
  // `inherit` leads to the color of the body, and `revert-layer` to the `left` in layer `low`.
  expect([sourceOf('color'), sourceOf('left')]).toEqual(['rgb(0, 0, 1)', '1px']);
  const withBefore = await matchedOf('v');
  const [before] = withBefore.pseudoStyles('before');
  // A pseudo-element inherits from its own element first, so the color of `v` is found and not
  // that of the body.
  expect(withBefore.resolveGlobalKeyword(before.getActiveProperty('color')!, 'inherit')?.value).toBe('rgb(0, 0, 6)');

  const rule = style.parentRule as CSSStyleRule;
  // Keeps the rule's text ranges in step with the sheet. The loop edits the same rule twice, and
  // rules are recognized by their place.
  matched.cssModel().addEventListener('StyleSheetChanged', ({data}) => data.edit && rule.rebase(data.edit));
  // `i, b` matches no paragraph, which leaves no index and no state. In `i, #p` the second
  // selector matches, hence index 1.
  for (const [selector, indices, state] of [
    ['i, b', [], null],
    ['i, #p', [1], 'Active'],
  ] as const) {
    await rule.setSelectorText(selector);
    await matched.recomputeMatchingSelectors();
    // The results of the cascade are kept until they are reset, so this has to come before the
    // state is read.
    matched.resetActiveProperties();
    expect([matched.getMatchingSelectors(rule), matched.propertyState(style.getActiveProperty('color')!)]).toEqual([
      indices,
      state,
    ]);
  }
});

// The universal selector would match both elements. `knob` is excluded just by its shadow tree,
// since the new rule is in a sheet of the document.
test('a new rule in a sheet of the document applies to its elements, but not to those in a shadow tree', async () => {
  const {matchedOf} = await inspect();
  for (const [id, applies] of [
    ['a', true],
    ['knob', false],
  ] as const) {
    const matched = await matchedOf(id);
    const header = (await matched.cssModel().requestViaInspectorStylesheet(matched.node().frameId()))!;
    // The empty range at 0:0 inserts the rule at the start of the sheet and replaces nothing.
    const rule = (await matched.cssModel().addRule(header.id, '* {}', new TextRange(0, 0, 0, 0)))!;
    await matched.addNewRule(rule, matched.node());
    expect(matched.hasMatchingSelectors(rule)).toBe(applies);
  }
});

test("lists a node's styles in order, the engine's own cut down to what matches, and the at-rules that they name", async () => {
  const {target} = await attachToPage({
    'index.html': `<!doctype html><style>
      @font-palette-values --warm { font-family: Fancy; base-palette: 1 }
      @function --twice(--x) { result: 1px; @media (width > 1px) { result: calc(2 * var(--x)) } }
      * { color: red } h1 { font-palette: --warm; font-family: Fancy; top: --twice(1px) }
    </style><h1 class=" b 1a " align="center" style="left: 0"></h1><fieldset id="set"></fieldset>`,
  });
  const node = await nodeOf(target, 'document.querySelector("h1")');
  // The spaces around the class names are dropped, and the leading digit of `1a` is escaped, as a
  // class selector can't start with one.
  expect(node.simpleSelector()).toBe('h1.b.\\31 a');
  const matched = (await node.domModel().cssModel().getMatchedStyles(node.id))!;
  const labels = matched
    .nodeStyles()
    .map(({type, parentRule}) => (parentRule as CSSStyleRule | null)?.selectorText() ?? type);
  // `align` is a presentational attribute and ranks below the page's rules `h1` and `*`, but above
  // the browser's own `h1`.
  expect(labels.slice(0, 5)).toEqual(['Inline', 'h1', '*', 'Attributes', 'h1']);
  // The rule for all elements matches the ancestors, too, but is listed only once.
  expect(labels.filter(label => label === '*')).toHaveLength(1);
  expect(matched.fontPaletteValuesRule()?.name().text).toBe('--warm');
  const [twice] = matched.functionRules();
  // For a condition, `children` is the first key and the kind the last, so `at(-1)` gives the kind
  // in both cases.
  expect([twice.parameters(), twice.children().map(child => Object.keys(child).at(-1))]).toEqual([
    ['--x'],
    ['style', 'media'],
  ]);

  const set = await nodeOf(target, 'set');
  const builtIn = (await set.domModel().cssModel().getMatchedStyles(set.id))!.nodeStyles();
  const padding = builtIn.flatMap(style => style.leadingProperties()).find(({name}) => name === 'padding-block');
  // The browser's rule uses the shorthand, and its two values have to be spread over the longhands
  // in the right order.
  expect(padding?.getLonghandProperties().map(({value}) => value)).toEqual(['0.35em', '0.625em']);
});
