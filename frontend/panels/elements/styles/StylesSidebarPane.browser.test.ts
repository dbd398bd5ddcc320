/*
 * Drives the Styles and Computed panes in a real browser against small pages made of the CSS and
 * markup that each test passes to openStylePanes. The returned helpers find sections and rows,
 * select nodes and run scripts in the page; the tests then compare the rendered text, classes and
 * links with what the engine reports. Page changes, fetched rules and source maps arrive
 * asynchronously, so such results are polled, and later steps often count on an earlier poll
 * having settled. Context, Settings, hostConfig and the revealer registry are global, and what a
 * test changes in them outlives it unless it is undone.
 */
import {expect, onTestFinished, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {RevealerRegistry, registerRevealer} from '#core/common/registration/Revealer.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {linkifyNodeReference, type NodeLinkOptions} from '#panels/elements/DOMLinkifier.ts';
import {noteSuccessor} from '#panels/elements/tree/successors.ts';
import {span} from '#panels/elements/values/Renderer.ts';
import {deepQuery, openStylePanes} from '#testing/stylePanes.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {StylePropertiesSection} from './StylePropertiesSection.ts';

// The CSS order differs from the cascade on purpose: the layered rule is written first but stands
// below the unlayered one, and ::after is written before ::before but is listed after it.
test('blocks stand in cascade order, and declarations are marked as the engine has them', async () => {
  const {pane, rows, row, section} = await openStylePanes(
    `@layer base.reset { p {color: green; margin-top: 1px !important} }
    body {color: blue; border: 0; container-type: inline-size}
    @container (width > 1px) { body { & .a {top: 1px; left: 0; left: 1px; position: nowhere; colour: red; margin: 2px; color: red} } }
    .a::after {content: ""} .a::before {content: ""}`,
  );
  // Titles contain non-breaking spaces, which would make a comparison with plain literals fail.
  const titles = [...pane.contentElement.querySelectorAll('.sidebar-separator')].map(title =>
    title.deepTextContent().replaceAll('\u00A0', ' '),
  );
  expect(titles).toEqual([
    'Layer base.reset',
    'Layer user agent stylesheet',
    'Inherited from body',
    'Pseudo ::before element',
    'Pseudo ::after element',
  ]);
  const marks = ['overloaded', 'inherited', 'inactive-property', 'invalid-property-value', 'not-parsed-ok'];
  // Dropping rows that can't be edited leaves out the browser's own rules, and dropping content
  // leaves out the two pseudo-element rules.
  const authored = rows().filter(each => each.editable() && each.property.name !== 'content');
  // Each row becomes its name plus the marks it carries. The value nowhere is invalid, so the
  // element stays static, and top and left have no effect. The first left also loses to the
  // second. The body's color is overloaded by the element's own, while border and container-type
  // are marked inherited because they don't pass down to children.
  expect(
    authored.map(each =>
      [each.property.name, ...marks.filter(mark => each.listItemElement.classList.contains(mark))].join(' '),
    ),
  ).toEqual([
    'top inactive-property',
    'left overloaded inactive-property',
    'left inactive-property',
    'position overloaded invalid-property-value not-parsed-ok',
    'colour overloaded not-parsed-ok',
    'margin',
    'color',
    'color overloaded',
    'margin-top',
    'color overloaded',
    'border inherited',
    'container-type inherited',
  ]);
  // Expanding margin creates rows for its longhands. The shorthand itself isn't overloaded, since
  // three of its four sides still apply; just margin-top loses, to the !important declaration in
  // the layer.
  await userEvent.click(row('margin').listItemElement.querySelector('.expand-icon')!);
  expect(
    section('& .a')
      .rows(row('margin'))
      .filter(each => each.overloaded())
      .map(each => each.property.name),
  ).toEqual(['margin-top']);

  const lines = () =>
    [...section('& .a').element.querySelector('.ancestor-rule-list')!.children].map(line =>
      line.shadowRoot!.deepTextContent().trim(),
    );
  // Lines run from the outside in. The first body has no brace and so isn't the parent rule, which
  // follows the query as 'body {'. The query can match because body has container-type:
  // inline-size.
  await expect.poll(lines).toEqual(['body', '@container (width > 1px) {', 'body {']);
  await userEvent.click(pane.contentElement.querySelector('.layer-separator button')!);
  // The tree item shows the last part of base.reset behind its order number, so the pattern leaves
  // the digit open.
  await expect.poll(() => deepQuery(pane.element, 'li.selected')[0]?.deepTextContent().trim()).toMatch(/^\d: reset$/);
});

test('of very many nested rules, each draws only the outermost and innermost ones around it', async () => {
  // There are 101 rules around &.a: the outer .a and 100 times '&'. The 101 closing braces match
  // these, as &.a closes itself.
  const {section} = await openStylePanes(`.a {${'& {'.repeat(100)} &.a {color: red} ${'}'.repeat(101)}`);
  const lines = () =>
    [...section('&.a').element.querySelector('.ancestor-rule-list')!.children].map(line =>
      line.shadowRoot!.deepTextContent().trim(),
    );
  const nested = (count: number): string[] => Array(count).fill('& {');
  // Twenty lines from each end remain: '.a {' with 19 nested ones, and the innermost 20. The 61
  // rules between them share the single '… {' line.
  await expect.poll(lines).toEqual(['.a {', ...nested(19), '… {', ...nested(20)]);
});

test("declarations of the browser's own rules have values", async () => {
  const {rows} = await openStylePanes('', '<button id="t">text</button>');
  // Without this check the next one would also pass if no rows were drawn.
  expect(rows().length).toBeGreaterThan(0);
  expect(rows().filter(({property}) => !property.value)).toEqual([]);
});

test('rendered values read back as the same CSS', async () => {
  // The values mix what renderers treat specially: colours with var() inside, an undefined
  // variable, escaped quotes in a URL, negative numbers, line names, and custom properties with
  // JSON. A renderer that drops or reorders a token makes the texts differ.
  const declarations = [
    'color: rgb(from var(--c, red) r g b) !important',
    'background: linear-gradient(45deg, color-mix(in srgb, red 10%, var(--c)), light-dark(#fff, #000)), url("a\\"b.png")',
    'border-color: rgb(var(--missing) 0 0)',
    'box-shadow: inset 0 -1px 2em hsl(1deg 2% 3%), 1px 1px var(--c) !important',
    'width: calc((100% - 2em) * -1 + min(1px, 2vw))',
    'font: 1em/1.5 "A b", serif',
    'grid-template: [x] "a b" 1fr [y] "c d" / auto 1fr',
    'animation: k 1s cubic-bezier(0, -1, 1, 1), none 2s steps(2)',
    'position-try: most-width --p, flip-block',
    'top: anchor(--m bottom, 1px)',
    'left: anchor(right)',
    'display: inline grid',
    '--json: {"a": [1]}',
    '--c: blue',
  ];
  const {section} = await openStylePanes(`.a {${declarations.join(';')}}`);
  // Runs of white space count as one space, and the first ' / ' as '/', so that spacing chosen by
  // a renderer doesn't matter. The same function is applied to both sides, which keeps the
  // comparison fair.
  const squeezed = (text: string): string => text.replace(/\s+/g, ' ').replace(' / ', '/');
  expect(
    section('.a')
      .rows()
      .map(row => squeezed(row.renderedPropertyText())),
  ).toEqual(declarations.map(squeezed));
});

test('a variable links to its definition beyond the first 50 rows, and follows its edits', async () => {
  // With 60 variables, --v55 is the 56th row, past the limit of 50, so the link has to bring a row
  // into view that the shortened list leaves out.
  const many = Array.from({length: 60}, (_, i) => `--v${i}: rgb(${i} 0 0);`).join('');
  const {row, section} = await openStylePanes(`:root {${many}} .a {color: var(--v55)}`);
  expect(section(':root').element.querySelector('.styles-show-all')?.textContent).toBe('Show all properties (10 more)');
  await userEvent.click(row('color').valueElement.querySelector('button')!);
  // One running animation on the row shows that the click has highlighted the definition.
  expect(row('--v55').listItemElement.getAnimations()).toHaveLength(1);
  await row('--v55').applyStyleText('--v55: lime', true);
  // The swatch sits in another rule than the edited one, so it shows lime instead of rgb(55 0 0)
  // just if the edit is carried over to the uses of the variable.
  expect(row('color').valueElement.querySelector('rorezuvu-color-swatch')?.getText()).toBe('lime');
});

test('a function uses its parameters and own variables, and those of the element', async () => {
  // The name --x exists twice, as the parameter and on the element, to show that the parameter
  // wins inside the function.
  const {row} = await openStylePanes(`.a {--x: 1px; --gap: 2px; top: --wide(3px)}
    @function --wide(--x) {--own: 4px; result: calc(var(--x) + var(--own) + var(--gap) + var(--no))}`);
  const value = () => row('result').valueElement;
  expect(value().textContent).toBe('calc(var(--x) + var(--own) + var(--gap) + var(--no))');
  const links = deepQuery<HTMLButtonElement>(value(), 'button');
  // Neither --x nor --own is a link, because both belong to the function. --gap comes from the
  // element and can be followed; --no is defined nowhere, so its button is disabled.
  expect(links.map(link => [link.textContent, link.disabled])).toEqual([
    ['--gap', false],
    ['--no', true],
  ]);
});

test('a keyword, and a variable that is left as initial, show the colour that applies', async () => {
  // A custom property set to initial has no value for var(), so the fallback lime applies.
  // outline-color doesn't inherit by itself; the keyword fetches the body's value, which resolves
  // through --b to blue.
  const {row} = await openStylePanes(
    'body {--b: blue; outline-color: var(--b)} .a {--c: initial; color: var(--c, lime); outline-color: inherit}',
  );
  const swatch = (name: string) => row(name).valueElement.querySelector('rorezuvu-color-swatch');
  expect([swatch('color')?.getText(), swatch('outline-color')?.getText()]).toEqual(['lime', 'blue']);
  // Although the fallback is used, --c does have a declaration to go to, so its link stays
  // enabled.
  expect(row('color').valueElement.querySelector('button')?.disabled).toBe(false);
});

test('a title stands above rules that are all in layers, and goes with them', async () => {
  const {pane} = await openStylePanes('@layer a { body {color: red} .a::before {content: ""} p {top: 0} }');
  const titles = () =>
    deepQuery(pane.element, '.sidebar-separator:not(.hidden)').map(title =>
      title.deepTextContent().replaceAll('\u00A0', ' '),
    );
  pane.allSections();
  const inherited = ['Inherited from body', 'Layer a'];
  // The title of layer a is repeated within each group, since the element, its parent and its
  // pseudo-element each have a rule in that layer.
  expect(titles()).toEqual([
    'Layer a',
    'Layer user agent stylesheet',
    ...inherited,
    'Pseudo ::before element',
    'Layer a',
  ]);
  await userEvent.click(deepQuery(pane.element, '.toolbar-filter')[0]);
  await userEvent.keyboard('red');
  // Just the body rule contains red. Its group title and its layer title must both stay, while the
  // titles of the other groups are hidden with their sections.
  await expect.poll(titles).toEqual(inherited);
});

test('links in titles stay in sight, however long the names are', async () => {
  // Sixty names serve twice: joined with dots they form one deeply nested layer, and joined with
  // spaces the classes of body.
  const names = Array.from({length: 60}, (_, i) => `component-part-${i}`);
  const {pane, page, section} = await openStylePanes(`@layer ${names.join('.')} { body {color: red} }`);
  await page.evaluate(`document.body.className = ${JSON.stringify(names.join(' '))}`);
  // The classes are set after the pane was drawn, so the title has to catch up before its width is
  // measured.
  await expect.poll(() => pane.element.deepTextContent()).toContain('body.component-part-0');
  expect(section('body').isVisible()).toBe(true);
  const titles = deepQuery(pane.element, '.sidebar-separator').filter(title =>
    title.querySelector('.monospace, .link'),
  );
  // A difference of 0 means that the content doesn't overflow its title. The two entries also fix
  // the number of titles that hold such a link or name.
  expect(titles.map(title => title.scrollWidth - title.clientWidth)).toEqual([0, 0]);
});

test('the filter hides sections and opens shorthands with a matching longhand', async () => {
  const {pane, row} = await openStylePanes('.a {border: 1px solid} #t {top: 0}');
  await userEvent.click(deepQuery(pane.element, '.toolbar-filter')[0]);
  // The text top-col occurs in border-top-color but not in top, so the #t section goes, and .a
  // stays because of a longhand that is not written in it.
  await userEvent.keyboard('top-col');
  expect(
    pane
      .allSections()
      .filter(each => each.isVisible())
      .map(each => each.headerText()),
  ).toEqual(['.a']);
  expect(row('border').expanded).toBe(true);
  pane.clearFilter();
  // The row was opened by the filter and not by the user, so it closes again when the filter is
  // cleared.
  expect(row('border').expanded).toBe(false);
});

test('only for a selected node does the pane say that nothing matches', async () => {
  const {pane} = await openStylePanes('', 'text<p id="t"></p>');
  const isSaid = () => deepQuery(pane.element, '.gray-info-message')[0].checkVisibility();
  // The document is read before the loop, because the first round selects null and leaves no node
  // to get it from.
  const {ownerDocument} = pane.node()!;
  for (const node of [null, ownerDocument]) {
    Context.instance().setFlavor(DOMNode, node);
    // The listener is added after the selection changes, which works as long as the update
    // completes asynchronously.
    await pane.once('StylesUpdateCompleted');
    // Neither case has sections, but the message belongs to a selected node without rules: it
    // shows for the document and not for null.
    expect([pane.allSections().length, isSaid()]).toEqual([0, node !== null]);
  }
});

test('a section that throws is left out, and the previous node does not stay', async () => {
  const {pane, select, errors} = await openStylePanes(
    '.a {top: 0} #u {left: 0}',
    '<p id="t" class="a"></p><i id="u"></i>',
  );
  // Swallows one report, the one expected from the section that is about to fail.
  errors.mockImplementationOnce(() => {});
  // The override lasts for a single call, so one section fails and the following ones are built as
  // usual.
  vi.spyOn(StylePropertiesSection.prototype, 'build').mockImplementationOnce(() => {
    throw new Error('broken');
  });
  await select('#u');
  // The element.style section is the one that fails. The absence of .a shows that nothing from the
  // first element remains.
  expect(pane.allSections().map(each => each.headerText())).toEqual(['#u', 'i']);
  errors.mockClear();
});

test('a trace substitutes variables, then evaluates from the inside out', async () => {
  // The switch is set before the panes open and deleted afterwards, as hostConfig is shared with
  // the other tests.
  Object.assign(hostConfig, {rorEzuvuCssValueTracing: {enabled: true}});
  onTestFinished(() => void delete hostConfig.rorEzuvuCssValueTracing);
  const {row} = await openStylePanes('.a {--w: var(--x); --x: 1em; width: calc(min(var(--w), 20px) * 2)}');
  await userEvent.hover(row('width').valueElement.querySelector('.tracing-anchor')!);
  // The first two lines replace --w by var(--x) and that by 1em. Then 1em becomes 16px at the
  // default font size, min(16px, 20px) gives 16px, and the doubling gives 32px.
  await expect
    .poll(() => deepQuery(row('width').listItemElement, '.trace-line').map(line => line.textContent))
    .toEqual([
      'calc(min(var(--x), 20px) * 2)',
      'calc(min(1em, 20px) * 2)',
      'calc(min(16px, 20px) * 2)',
      'calc(16px * 2)',
      '32px',
    ]);
  await userEvent.hover(row('width').nameElement);
  await expect.poll(() => deepQuery(row('width').listItemElement, '#description')[0]?.textContent).toContain('width');
  // Hovering must leave the authored text in the row, not a line of the trace.
  expect(row('width').renderedPropertyText()).toBe('width: calc(min(var(--w), 20px) * 2)');
});

test('the Computed pane lists values with their traces, in each of their categories, and follows the page', async () => {
  const {page, showComputed} = await openStylePanes('p {color: red} .a {color: blue; --v: 1}');
  const computed = showComputed();
  const texts = (selector: string) =>
    deepQuery(computed, selector).map(each => [...each.children].map(child => child.textContent).join(': '));
  // The pattern also lets --v through, so a result with color alone proves that the variable isn't
  // listed.
  const colors = () => texts('rorezuvu-computed-style-property').filter(text => /^(color|--v)/.test(text));
  await expect.poll(colors).toEqual(['color: rgb(0, 0, 255)']);
  await userEvent.click(deepQuery(computed, '.webkit-css-property')[0]);
  // The click puts the focus on the row, and the arrow key then expands it to show the
  // declarations behind the value, the winning one first.
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(() => texts('rorezuvu-computed-style-trace')).toEqual(['blue', 'red']);
  expect(deepQuery(computed, '.inactive .trace-selector')[0].textContent).toBe('p');
  expect(deepQuery(computed, '.font-usage')[0].textContent).toBe('(4 glyphs)');

  Settings.instance().createSetting('group-computed-styles', false).set(true);
  // An element with an id is reachable in page scripts as a global of that name, here t.
  await page.evaluate('t.style.color = "lime"');
  // With grouping on, color belongs to two categories and is listed in both, hence the repeated
  // entry.
  await expect.poll(colors).toEqual(['color: rgb(0, 255, 0)', 'color: rgb(0, 255, 0)']);
  Context.instance().setFlavor(DOMNode, null);
  await expect.poll(colors).toEqual([]);
});

test('the parts of a shorthand have the values of its variables, and none if they are not known', async () => {
  const {section, row, rows, showComputed} = await openStylePanes(
    `.a {--x: 3px; margin: 1px var(--x); padding: 1px var(--none); border-color: red if(else: blue); @media (width > 1px) {inset: 0 VAR(--x); outline: 2px solid var(--ink, lime)}}
    .a {/* margin: 1px var(--x); */ scroll-margin: 1px 2px; background: url("var(--x)") red}`,
  );
  const partsOf = async (name: string) => {
    // The longhands may have to be fetched, so their rows are read after populating has finished.
    await row(name).onpopulate();
    return new Map(
      section('.a')
        .rows(row(name))
        .map(({property}) => [property.name, property.value]),
    );
  };
  // Two values stand for top and bottom, then right and left, so 1px var(--x) with --x: 3px gives
  // 1px, 3px, 1px, 3px.
  expect([...(await partsOf('margin')).values()]).toEqual(['1px', '3px', '1px', '3px']);
  // The first rule comes last. Its row doesn't wait for the page, like one that is drawn anew.
  const [disabled, written] = rows().filter(({property}) => property.name === 'margin');
  // Nothing is awaited between expanding and reading, so the parts must be filled in at once.
  written.expand();
  const shown = (parent: typeof written) =>
    section('.a')
      .rows(parent)
      .map(({property}) => `${property.value}${property.disabled ? ' off' : ''}`);
  expect(shown(written)).toEqual(['1px', '3px', '1px', '3px']);
  // A declaration that is commented out gets its parts too, and each of them counts as disabled.
  expect(shown(disabled)).toEqual(['1px off', '3px off', '1px off', '3px off']);
  // As --none is not defined, no side has a known value, not even those set by the plain 1px. The
  // if() in border-color has the same effect.
  expect([...(await partsOf('padding')).values()]).toEqual(['', '', '', '']);
  expect([...(await partsOf('border-color')).values()]).toEqual(['', '', '', '']);
  expect([...(await partsOf('scroll-margin')).values()]).toEqual(['1px', '2px', '1px', '2px']);
  // Inside a quoted URL, var(--x) is plain text and not a reference, so the longhands remain
  // known.
  expect((await partsOf('background')).get('background-color')).toBe('red');
  // --ink has no definition, so its fallback supplies the colour.
  expect((await partsOf('outline')).get('outline-color')).toBe('lime');

  const computed = showComputed();
  const rowOf = (name: string) =>
    deepQuery(computed, 'rorezuvu-computed-style-property').find(each => each.textContent?.startsWith(name));
  await expect.poll(() => rowOf('outline-width')).toBeDefined();
  await userEvent.click(deepQuery(rowOf('outline-width')!, '.webkit-css-property')[0]);
  await userEvent.keyboard('{ArrowRight}');
  // The width is written just within a shorthand that contains a variable, so the trace must find
  // 2px there and name the rule .a.
  await expect
    .poll(() => deepQuery(computed, 'rorezuvu-computed-style-trace').map(each => each.deepTextContent().trim()))
    .toEqual([expect.stringMatching(/^2px\s*\.a/)]);
});

test('the link of a rule, and a Ctrl-click on a value, lead to the authored source', async () => {
  // The rule's selector comes from line 3 of the source and its declaration from line 4.
  const map = {version: 3, sources: ['card.scss'], sourcesContent: ['//\n//\n.a\n  top: 0'], mappings: 'AAEA;EACE'};
  const {section, row} = await openStylePanes('.a {\n  top: 0;\n}\n/*# sourceMappingURL=a.map */', undefined, {
    'a.map': JSON.stringify(map),
  });
  const revealed: string[] = [];
  const reveal = async (location: CSSLocation) => {
    // A CSSLocation is a position in the served style sheet. The binding translates it through the
    // source map, and the text is recorded instead of opening a panel.
    revealed.push(CSSWorkspaceBinding.instance().rawLocationToUILocation(location)!.linkText());
  };
  registerRevealer({contextTypes: () => [CSSLocation], loadRevealer: async () => ({reveal})});
  // The registry is a singleton, so the recording revealer is removed with it.
  onTestFinished(() => RevealerRegistry.removeInstance());
  const link = () => section('.a').element.querySelector('.styles-section-subtitle > *')!;
  // The source map loads on its own time; clicking before the link has changed could lead to the
  // served file.
  await expect.poll(() => link().textContent).toBe('card.scss:3');
  await userEvent.click(link());
  await userEvent.click(row('top').valueElement, {modifiers: ['ControlOrMeta']});
  await expect.poll(() => revealed).toEqual(['card.scss:3', 'card.scss:4']);
});

test('node links name elements and pseudo-elements', async () => {
  const {pane} = await openStylePanes('p::before {content: ""}', '<p id="t" class=" card  card wide">');
  const node = pane.node()!;
  const label = (target: DOMNode, options?: NodeLinkOptions) =>
    deepQuery(span(linkifyNodeReference(target, options)), 'button')[0].textContent;
  // The class attribute has extra spaces and card twice, yet the label names each class once. A
  // pseudo-element is labelled by its parent without the hidden classes, and a given text replaces
  // the whole label.
  expect([
    label(node),
    label(node.beforePseudoElement()!, {hiddenClassList: ['card']}),
    label(node, {textContent: 'this'}),
  ]).toEqual(['p#t.card.wide', 'p#t.wide::before', 'this']);
});

test('the inline style is edited, and the pane follows classes that the page sets', async () => {
  const {page, section, row, expectEditing} = await openStylePanes('.b {left: 0}');
  await userEvent.click(section('element.style').element.querySelector('.sidebar-pane-closing-brace')!);
  // A colon moves from name to value, and a semicolon commits and opens the next declaration, so
  // an empty editor remains at the end.
  await userEvent.keyboard('top:1px;right:2px;');
  await expect
    .poll(() => page.evaluate('t.getAttribute("style").replace(/\\s+/g, " ").trim()'))
    .toBe('top: 1px; right: 2px;');
  await expectEditing('');
  await page.evaluate('t.className = "b"');
  // Waiting for the class to reach the node makes sure that the change arrives while the editor is
  // still open. The row for left is then expected after Escape has closed it.
  await expect.poll(() => row('top').node()?.getAttribute('class')).toBe('b');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => row('left')).toBeDefined();
});

test('what is shown stays while the page makes the element anew, and a click reaches the new one', async () => {
  const {page, pane, row, select, showComputed} = await openStylePanes(
    '',
    '<p id="t" style="top: 1px">text</p><p id="u">',
  );
  const rowsOfComputed = () => deepQuery(showComputed(), 'rorezuvu-computed-style-property').length;
  await expect.poll(rowsOfComputed).toBeGreaterThan(0);
  const before = rowsOfComputed();
  await page.evaluate('t.outerHTML = t.outerHTML');
  await expect.poll(() => pane.node()?.isRegistered()).toBe(false);
  // Longer than the panes wait before they follow a change, and than the tree needs to select the new element.
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(rowsOfComputed()).toBe(before);
  // This toggles a declaration of an element that no longer exists. The edit has to wait for its
  // successor, on which top ends up commented out.
  await userEvent.click(row('top').listItemElement.querySelector('input')!);
  // As the tree does.
  const gone = pane.node()!;
  const model = gone.domModel();
  // Recording the successor comes before selecting it, so that the pane can tell a remade element
  // from a different one.
  noteSuccessor(gone, model.nodeForId(await model.querySelector(gone.ownerDocument!.id, '#t'))!);
  await select('#t');
  await expect.poll(() => page.evaluate('t.getAttribute("style")')).toBe('/* top: 1px; */');

  // A neighbour that looks the same is another element.
  await page.evaluate('u.outerHTML = t.outerHTML');
  // Both paragraphs now have the id t, so the copy is found by its position as the second one.
  const other = model.nodeForId(await model.querySelector(gone.ownerDocument!.id, 'p + p'))!;
  await page.evaluate('document.querySelector("p + p").remove()');
  await expect.poll(() => other.isRegistered()).toBe(false);
  // No successor is recorded for this node, so the pane must not fall back on the remaining
  // paragraph, however similar it is.
  Context.instance().setFlavor(DOMNode, other);
  await expect.poll(() => row('top')).toBeUndefined();
});

test('typing and picking around the moment in which the page makes the element anew are not cut off by its new rules', async () => {
  const {page, pane, row, section, expectEditing} = await openStylePanes(
    'p {top: 1px; color: #ff0000}',
    '<p id="t">text</p>',
  );
  /** Completes before the tree selects the new element, which the returned function does. */
  const makeAnew = async () => {
    const gone = pane.node()!;
    const model = gone.domModel();
    await page.evaluate('t.outerHTML = t.outerHTML');
    // The old node must be gone from the model first, or the query could still return it.
    await expect.poll(() => gone.isRegistered()).toBe(false);
    const successor = model.nodeForId(await model.querySelector(gone.ownerDocument!.id, '#t'))!;
    noteSuccessor(gone, successor);
    return () => Context.instance().setFlavor(DOMNode, successor);
  };
  // Longer than the pane needs to fetch the rules.
  const wait = () => new Promise(resolve => setTimeout(resolve, 300));

  // The second call selects the new element at once, so editing starts while its rules are still
  // on their way.
  (await makeAnew())();
  row('top').startEditingValue();
  await userEvent.keyboard('2');
  await wait();
  // The 2 typed before the rules arrived and this 3px make up 23px. An editor redrawn during the
  // wait would have lost one of the two.
  await userEvent.keyboard('3px{Enter}{Escape}');
  await expect.poll(() => page.evaluate('getComputedStyle(t).top')).toBe('23px');
  await expect.poll(() => row('top').node()).toBe(pane.node());

  await userEvent.click(deepQuery(row('color').listItemElement, '.color-swatch-inner')[0]);
  await userEvent.click(await vi.waitUntil(() => deepQuery(document.body, '.spectrum-text-hex input')[0]));
  (await makeAnew())();
  await wait();
  // The arrow key raises the hex number by one, from #ff0000 to #ff0001, which works if the picker
  // kept its focus and stayed bound to the declaration.
  await userEvent.keyboard('{ArrowUp}{Enter}');
  await expect.poll(() => page.evaluate('getComputedStyle(t).color')).toBe('rgb(255, 0, 1)');
  await expect.poll(() => row('color').node()).toBe(pane.node());

  // Here the selection is held back, so that the new rule is begun for the old element and
  // completed for the new one.
  const select = await makeAnew();
  section('p').element.querySelector<HTMLElement>('.new-rule-toolbar')!.click();
  await expectEditing('p#t');
  // Typing replaces the suggested p#t; together with the text typed after the wait the selector
  // becomes p, b.
  await userEvent.keyboard('p');
  select();
  await wait();
  await userEvent.keyboard(', b{Tab}left{Tab}5px{Enter}{Escape}');
  await expect.poll(() => page.evaluate('getComputedStyle(t).left')).toBe('5px');
  // The declaration belongs in the new rule and must not end up in the inline style.
  expect(await page.evaluate('t.getAttribute("style")')).toBe(null);

  // While a page loads, nothing is selected.
  section('element.style').element.focus();
  await userEvent.keyboard('order:1');
  // The replacement is made before the selection is cleared, because makeAnew starts from the
  // pane's current node.
  const selectLoaded = await makeAnew();
  Context.instance().setFlavor(DOMNode, null);
  // The semicolon commits order while no element is selected. That edit has to be kept, and the
  // editor for the next declaration must survive the removal of the sections.
  await userEvent.keyboard(';');
  await expect.poll(() => pane.allSections().length).toBe(0);
  await userEvent.keyboard('right:6px');
  selectLoaded();
  await expectEditing('6px');
  await userEvent.keyboard('{Enter}{Escape}');
  // Both declarations must reach the new element: the one committed without a selection and the
  // one typed across the change.
  await expect.poll(() => page.evaluate('[t.style.order, t.style.right]')).toEqual(['1', '6px']);
});
