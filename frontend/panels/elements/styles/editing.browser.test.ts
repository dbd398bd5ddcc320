/*
 * Drives the styles pane with simulated mouse and keyboard input and compares the resulting text
 * of the style sheet. A test opens the pane on a sheet, often with its own body, and looks up rows
 * and sections by name or selector when it needs them, since a rebuild may replace them. Typing
 * previews on the page, so several tests check the computed style there as well as the sheet. Some
 * hold back an operation of the pane with a promise of their own, to type or undo while the pane
 * is behind. Results that arrive late are polled.
 */
import {expect, onTestFinished, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {documentationOnHoverSetting} from '#panels/elements/components/CSSPropertyDocsView.ts';
import {deepQuery, openStylePanes} from '#testing/stylePanes.ts';
import {CSSPropertyPrompt} from './CSSPropertyPrompt.ts';

/**
 * Lays out ".a" with one declaration per line, indented by two blanks. Expected sheets are spelled
 * with it too, so its blanks count. Its first line, ".a {\n", is five characters long, which is
 * why some tests cut it off with slice(5).
 */
const rule = (...declarations: string[]): string => `.a {\n${declarations.map(text => `  ${text}\n`).join('')}}`;

test('declarations are changed, stepped, added with completion, disabled and removed; undo takes each back', async () => {
  // Collects the sheet after every committed step, oldest first, so that the undo loop at the end
  // can walk the same list backwards.
  const states = [rule('color: red;', 'width: 10px;')];
  const {page, row, expectSheet, expectEditing, undo} = await openStylePanes(states[0]);
  const expectStep = async (...declarations: string[]): Promise<void> => {
    states.push(rule(...declarations));
    await expectSheet(states.at(-1)!);
  };

  await userEvent.click(row('color').valueElement.querySelector('span')!);
  await userEvent.keyboard('blue');
  // The value is checked before Enter is pressed: typing alone must already change the page.
  await expect.poll(() => page.evaluate('getComputedStyle(t).color')).toBe('rgb(0, 0, 255)');
  await userEvent.keyboard('{Enter}');
  await expectStep('color: blue;', 'width: 10px;');
  await expectEditing('width');
  await userEvent.keyboard('{Tab}');
  await expectEditing('10px');
  // ArrowUp adds 1 and Shift with ArrowUp adds 10, so 10px becomes 11px and then 21px. The
  // semicolon commits and, after the last declaration, opens an empty one.
  await userEvent.keyboard('{ArrowUp}{Shift>}{ArrowUp}{/Shift};');
  await expectStep('color: blue;', 'width: 21px;');

  await expectEditing('');
  // The field is expected to hold the completed word although just a part was typed; Tab or Enter
  // then accepts it.
  await userEvent.keyboard('text-transf');
  await expectEditing('text-transform');
  await userEvent.keyboard('{Tab}upp');
  await expectEditing('uppercase');
  await userEvent.keyboard('{Enter}');
  await expectStep('color: blue;', 'width: 21px;', 'text-transform: uppercase;');
  await expectEditing('');
  await userEvent.keyboard('{Escape}');

  await userEvent.click(row('width').listItemElement.querySelector('input')!);
  await expectStep('color: blue;', '/* width: 21px; */', 'text-transform: uppercase;');
  await userEvent.click(row('color').nameElement);
  // Emptying the name and leaving the field removes the declaration. The focus goes on to width,
  // which can be edited although it is disabled.
  await userEvent.keyboard('{Backspace}{Tab}');
  await expectStep('/* width: 21px; */', 'text-transform: uppercase;');
  await expectEditing('width');
  await userEvent.keyboard('{Escape}');

  // The list is reversed in place and its first entry, the current sheet, is skipped. Six states
  // were recorded, so five undos lead back to the original.
  for (const state of states.reverse().slice(1)) {
    await undo();
    await expectSheet(state);
  }
  // The sheet's text can be back before the pane has drawn it, and the row was removed earlier,
  // hence the poll and the optional access.
  await expect.poll(() => row('color')?.property.value).toBe('red');
});

test('declarations are typed in a row, with blanks around colons and semicolons', async () => {
  const {row, expectSheet, expectEditing} = await openStylePanes(rule('top: 1px;', 'left: 1px;'));
  await userEvent.click(row('top').valueElement);
  // After "2px;" the name "left" is being edited, so "right: 3px" replaces that declaration. In
  // this keyboard syntax "{{" types one brace. The semicolon in "{a;b}" stays in the value because
  // a brace is open, and the colon that begins ":hover" is kept as well.
  await userEvent.keyboard('2px; right: 3px; order : 4 ; --b: {{a;b}; --s: :hover; --c : 5{Enter}');
  await expectSheet(rule('top: 2px;', 'right: 3px;', 'order: 4;', '--b: {a;b};', '--s: :hover;', '--c: 5;'));
  await expectEditing('');
});

test('Escape puts the exact text back, after previews of an old declaration and of a new one', async () => {
  // The Computed pane writes the length differently, so that each value is found once.
  const css = '.a{top:1.0px ;/* why */left:2px}';
  // The sheet has odd blanks and a comment between its declarations. Were the text put back in a
  // tidied form, the comparisons with css would fail.
  const {page, row, rows, section, expectSheet, expectEditing} = await openStylePanes(css);
  await userEvent.click(row('top').valueElement);
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(() => page.evaluate('getComputedStyle(t).top')).toBe('2px');
  await userEvent.keyboard('{Escape}');
  await expectSheet(css);

  // Typing on a focused section begins a new declaration, here without any click on a field.
  section('.a').element.focus();
  await userEvent.keyboard('order:7');
  const order = () => expect.poll(() => page.evaluate('getComputedStyle(t).order'));
  await order().toBe('7');
  await userEvent.keyboard('{Backspace}');
  // With its last digit deleted, the new declaration has no value, so the preview must be
  // withdrawn and the page return to 0, the initial value of order.
  await order().toBe('0');
  // The first closes the list of values.
  await userEvent.keyboard('{Escape}{Escape}');
  await expectSheet(css);
  // Undefined stands for no open field.
  await expectEditing(undefined);
  await expect
    .poll(() =>
      rows()
        .slice(0, 2)
        .map(each => each.renderedPropertyText()),
    )
    .toEqual(['top: 1.0px', 'left: 2px']);
});

test('Escape leaves nothing to undo behind', async () => {
  // The top comes from the sheet and the left from the style attribute, so the committed edit and
  // the cancelled one go to different places.
  const body = '<p id="t" class="a" style="left: 3px">text</p>';
  const {page, row, undo, expectSheet} = await openStylePanes(rule('top: 1px;'), body);
  const left = () => expect.poll(() => page.evaluate('t.style.left'));
  await userEvent.click(row('top').valueElement);
  await userEvent.keyboard('2px{Enter}{Escape}');
  await expectSheet(rule('top: 2px;'));
  await userEvent.click(row('left').valueElement);
  await userEvent.keyboard('{ArrowUp}');
  await left().toBe('4px');
  await userEvent.keyboard('{Escape}');
  await left().toBe('3px');
  await expectSheet(rule('top: 2px;'));
  // Had the cancelled preview of left stayed behind as an undo step, this undo would be spent on
  // it and top would remain 2px.
  await undo();
  await expectSheet(rule('top: 1px;'));
  await left().toBe('3px');
});

test('an edit that begins before an undo is shown waits for it, with what is typed', async () => {
  // Changing 1 to 1000 shifts what follows by three characters. An edit that used positions from
  // before the undo would therefore write into the wrong place.
  const [before, after] = [rule('order: 1;', 'top: 1px;'), rule('order: 1000;', 'top: 1px;')];
  const {pane, row, section, expectSheet} = await openStylePanes(before);
  // Every entry has a way to start an edit, the keys that follow, and the sheet expected once the
  // undo has been applied too. That is why the results are built from the sheet with "order: 1".
  const begin: Array<[() => Promise<unknown>, string, string]> = [
    [() => userEvent.click(row('top').valueElement), '5px{Enter}', rule('order: 1;', 'top: 5px;')],
    [async () => section('.a').element.focus(), 'left: 2px{Enter}', `.a {\n  left: 2px;\n${before.slice(5)}`],
    [
      () => userEvent.click(row('top').listItemElement.querySelector('input')!),
      '',
      before.replace('top: 1px;', '/* top: 1px; */'),
    ],
    [async () => section('.a').header.selectorElement.click(), 'p{Enter}', before.replace('.a', 'p')],
  ];
  for (const [start, keys, result] of begin) {
    await userEvent.click(row('order').valueElement);
    await userEvent.keyboard('1000{Enter}{Escape}');
    await expectSheet(after);
    const answer = Promise.withResolvers<void>();
    // The undo reaches the page at once, but the rebuild is held until the promise resolves.
    // Meanwhile the pane still shows the rows of the sheet with 1000.
    const isShown = pane.rebuildAfter(async () => {
      await DOMModelUndoStack.instance().undo();
      await answer.promise;
    });
    await start();
    // The entry that clicks a checkbox is complete without any typing.
    if (keys) {
      await userEvent.keyboard(keys);
    }
    // Releasing the promise lets the pane catch up, after which the waiting edit can be written.
    answer.resolve();
    await isShown;
    await expectSheet(result);
    await userEvent.keyboard('{Escape}');
    await pane.rebuildAfter(() => DOMModelUndoStack.instance().undo());
    await expectSheet(before);
    // The next round looks up its rows right away, so the pane has to be done with this one first.
    await pane.updateComplete;
  }

  // The undo removes a declaration of the same name.
  section('.a').element.focus();
  await userEvent.keyboard('top: 2px;{Escape}');
  await expectSheet(`.a {\n  top: 2px;\n${before.slice(5)}`);
  // Not awaited on purpose: the next click has to hit the old rows, in which two declarations are
  // called top.
  const isShown = pane.rebuildAfter(() => DOMModelUndoStack.instance().undo());
  // The last row is the original "top: 1px". The undo takes away the other top, above it, so an
  // edit matched by name alone could not tell which one was meant.
  await userEvent.click(section('.a').rows().at(-1)!.valueElement);
  await userEvent.keyboard('5px{Enter}');
  await isShown;
  await expectSheet(rule('order: 1;', 'top: 5px;'));
});

/**
 * Passed to expect.poll as a function, so that the list of suggestions is read afresh on each
 * attempt.
 */
const offeredTexts = () => deepQuery(document.body, '.suggest-box-content-item').map(({textContent}) => textContent);

test('edits that wait for earlier ones change the declarations that they were meant for', async () => {
  const {pane, row, section, undo, expectSheet} = await openStylePanes(
    rule('color: red;', 'margin: 10px;', 'padding: 5px;', 'font-size: 14px;', 'width: 1px;'),
  );
  const toggle = (name: string) => row(name).listItemElement.querySelector('input')!.click();
  const answer = Promise.withResolvers<void>();
  // This operation lasts until the promise resolves, so that all edits below queue up behind it.
  void pane.runUserOperation(() => answer.promise);
  toggle('color');
  toggle('width');
  toggle('font-size');
  // Width is toggled twice and must end up enabled; both clicks have to count although neither has
  // been written yet.
  toggle('width');
  await userEvent.click(row('margin').nameElement);
  // The emptied name is committed by the click on the padding value that follows, which removes
  // the margin.
  await userEvent.keyboard('{Backspace}');
  await userEvent.click(row('padding').valueElement);
  await userEvent.keyboard('7px');
  section('.a').element.focus();
  toggle('padding');
  section('.a').addNewBlankProperty().startEditingName();
  await userEvent.keyboard('top:2px');
  section('.a').element.focus();
  answer.resolve();
  await expectSheet(
    rule('/* color: red; */', '/* padding: 7px; */', '/* font-size: 14px; */', 'width: 1px;', 'top: 2px;'),
  );
  await expect.poll(() => row('padding').listItemElement.querySelector('input')!.checked).toBe(false);

  // The first undo takes back the new top, the second the disabling of padding. Its 7px and the
  // earlier edits remain.
  await undo();
  await undo();
  await expectSheet(rule('/* color: red; */', 'padding: 7px;', '/* font-size: 14px; */', 'width: 1px;'));
});

test('a rule that is shown twice, for an element and its pseudo-element, can be edited in both places', async () => {
  // Replaces the outer helper within this test. It adds the semicolons itself, so the declarations
  // are passed without them.
  const rule = (...texts: string[]) => `p, p::before {\n${texts.map(text => `  ${text};\n`).join('')}}`;
  const {rows, expectSheet} = await openStylePanes(rule('content: ""', 'color: red', 'order: 1'));
  // The index picks the copy as well as the name: the first row called color, and the second
  // called order. The two edits thus go through different sections of one rule.
  const [first, second] = ['color', 'order'].map((name, index) => () => {
    return rows().filter(({property}) => property.name === name)[index];
  });
  await first().toggleDisabled();
  await second().applyStyleText('order: 22', true);
  // The helper also puts a semicolon behind the comment, and the replacement removes it again.
  await expectSheet(rule('content: ""', '/* color: red; */', 'order: 22').replace('*/;', '*/'));
  expect(rows().map(each => each.renderedPropertyText())).toEqual(
    expect.arrayContaining(['content: ""', 'color: red', 'order: 22']),
  );
  // Disabling in one place must show in both copies, hence two rows.
  expect(rows().filter(({property}) => property.name === 'color' && property.disabled)).toHaveLength(2);
});

test('an inline declaration is written where it stands by now, while a script changes others', async () => {
  const body = '<p id="t" style="top: 0px; left: 1px; color: red">text</p>';
  const {page, row, pane, expectEditing} = await openStylePanes('', body);
  row('left').startEditingValue();
  // Every 10 ms the script lengthens or changes top, which stands before left in the attribute.
  // The position of left therefore moves while it is being edited.
  await page.evaluate('n = 0; setInterval(() => { t.style.top = (n += 37) + "px"; }, 10)');
  // Between its digits, the script makes the browser drop a length without a unit.
  for (const key of '77px') {
    await userEvent.keyboard(key);
    // Leaves time for about five runs of the script between two keys.
    await new Promise(resolve => setTimeout(resolve, 50));
  }
  await userEvent.keyboard('{Enter}');
  await expectEditing('color');
  await userEvent.keyboard('{Escape}');
  // An empty operation waits its turn behind the earlier ones, so the last write has ended before
  // the page is examined.
  await pane.runUserOperation(async () => {});
  // A top above 100 shows that the script's changes survived. Writing back an old copy of the
  // whole attribute would have reset them.
  expect(await page.evaluate('[t.style.left, t.style.color, parseInt(t.style.top) > 100]')).toEqual([
    '77px',
    'red',
    true,
  ]);
});

test('Enter completes keywords, but not names that the user chooses', async () => {
  const declarations = [
    'grid-area: a;',
    'view-transition-name: v;',
    'flex-direction: column;',
    'list-style: none;',
    'order: unset;',
  ];
  const {row, expectSheet, expectEditing} = await openStylePanes(rule('top: 0;'));
  // Typing over the name of the sole declaration replaces it. Each later Enter goes on to a new
  // one, so the five expected declarations follow in the order typed.
  await userEvent.click(row('top').nameElement);
  for (const [property, name] of [
    ['grid-area', 'a'],
    ['view-transition-name', 'v'],
  ]) {
    await userEvent.keyboard(`${property}:${name}`);
    // Waits until the list offers exactly the typed name, so that Enter meets an open list. The
    // name must win over longer keywords such as "auto".
    await expect.poll(offeredTexts).toContain(name);
    await userEvent.keyboard('{Enter}');
  }
  await userEvent.keyboard('flex-direction:col');
  // Here the completion has to be in the field before Enter, which then commits "column" and not
  // "col".
  await expectEditing('column');
  await userEvent.keyboard('{Enter}list-style:no');
  await expectEditing('none');
  await userEvent.keyboard('{Enter}order:uns');
  await expectEditing('unset');
  await userEvent.keyboard('{Enter}');
  await expectSheet(rule(...declarations));
});

test('Enter keeps a name that is typed while the list is still that of an empty value', async () => {
  const {row, expectSheet} = await openStylePanes(rule('grid-area: b;'));
  await userEvent.click(row('grid-area').valueElement);
  // Delete empties the value and Control with the space bar asks for the list, which then holds
  // the suggestions for an empty value.
  await userEvent.keyboard('{Delete}{Control>} {/Control}');
  await expect.poll(offeredTexts).toContain('auto');
  const completions = vi.spyOn(CSSPropertyPrompt.prototype, 'buildPropertyCompletions');
  onTestFinished(() => completions.mockRestore());
  // This promise stays pending, so no new list can arrive after "a" is typed. Enter then meets the
  // old list with "auto" in it, and must still write "a".
  completions.mockReturnValue(new Promise(() => {}));
  await userEvent.keyboard('a{Enter}');
  await expectSheet(rule('grid-area: a;'));
});

test('Enter writes what was typed when its completions are late', async () => {
  const {row, expectSheet, expectEditing} = await openStylePanes(rule('color: red;'));
  await userEvent.click(row('color').valueElement.querySelector('span')!);
  await userEvent.keyboard('na');
  // The field now shows a completion of "na". The letters "vy" must replace its rest, although no
  // newer completions will come.
  await expectEditing('navajowhite');
  const completions = vi.spyOn(CSSPropertyPrompt.prototype, 'buildPropertyCompletions');
  onTestFinished(() => completions.mockRestore());
  completions.mockReturnValue(new Promise(() => {}));
  await userEvent.keyboard('vy{Enter}');
  await expectSheet(rule('color: navy;'));
});

test('open strings and parentheses are closed, a paste is taken whole, and a click on another row commits', async () => {
  const {row, expectSheet, expectEditing} = await openStylePanes(rule('content: none;', 'rotate: none;', 'top: 0;'));
  await userEvent.click(row('content').valueElement);
  // The string is still open, so the semicolon belongs to it. Tab commits and adds the closing
  // quote.
  await userEvent.keyboard('"a;b{Tab}');
  await expectEditing('rotate');
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'left: 1px; right: calc(2px');
  // Pasted into the name, the text replaces the whole declaration "rotate: none" by two, and the
  // open calc() is closed. Editing goes on behind them, at top.
  row('rotate').nameElement.dispatchEvent(new ClipboardEvent('paste', {clipboardData, bubbles: true}));
  await expectEditing('top');
  await userEvent.keyboard('bottom');
  // The click commits the typed name, which turns "top: 0" into "bottom: 0", and must still open
  // the value of left although the rows have changed.
  await userEvent.click(row('left').valueElement);
  await expectEditing('1px');
  await userEvent.keyboard('5px{Enter}');
  await expectSheet(rule('content: "a;b";', 'left: 5px;', 'right: calc(2px);', 'bottom: 0;'));
});

test('a semicolon within if() is part of the value; one within other parentheses ends it', async () => {
  const {page, row, expectSheet, expectEditing} = await openStylePanes(rule('width: 1px;', 'height: 2px;'));
  await userEvent.click(row('width').valueElement);
  // The semicolon after 77px lies within if() and stays; the one after the last parenthesis ends
  // the value. The blank behind it does not overwrite the name height. In "calc(3px;" the
  // semicolon ends the value and the parenthesis is closed for the user.
  await userEvent.keyboard('if(media(width > 1px): 77px; else: calc(8px)); {Tab}calc(3px;');
  await expectEditing('');
  await expectSheet(rule('width: if(media(width > 1px): 77px; else: calc(8px));', 'height: calc(3px);'));
  // Shows that the browser took the whole if() as a value: the condition holds, so 77px is chosen
  // and not the 8px behind else.
  expect(await page.evaluate('getComputedStyle(t).width')).toBe('77px');
});

test('selectors, at-rules and keyframe keys are edited, and rules added', async () => {
  const sheet = (media: string, selector: string, more = '', key = '50%') =>
    `@media ${media} { ${selector} {animation: k 1s}${more} }\n@keyframes k { ${key} {top: 0} }`;
  const {pane, section, expectSheet, expectEditing, undo} = await openStylePanes(sheet('(min-width: 1px)', '.a'));
  const replace = async (element: Element, text: string): Promise<void> => {
    await userEvent.click(element);
    await userEvent.keyboard(text);
  };
  await replace(deepQuery(section('.a').element, '.query-text')[0], '(width > 2px){Enter}');
  await expectSheet(sheet('(width > 2px)', '.a'));
  await replace(section('.a').header.selectorElement, 'i, #t{Enter}');
  await expectSheet(sheet('(width > 2px)', 'i, #t'));
  // The element is no <i>, so just the second part of the selector list is marked as matching.
  await expect.poll(() => section('i, #t')?.element.querySelector('.selector-matches')?.textContent).toBe('#t');
  // The animation's name is an enabled link, since the sheet has keyframes called k.
  expect(section('i, #t').element.querySelector('rorezuvu-link-swatch button:enabled')?.textContent).toBe('k');
  await replace(section('50%').header.selectorElement, '25%{Enter}');
  await expectSheet(sheet('(width > 2px)', 'i, #t', '', '25%'));
  await undo();
  await expect.poll(() => section('50%')).toBeDefined();

  await userEvent.hover(section('i, #t').element);
  await replace(section('i, #t').element.querySelector('.new-rule-toolbar')!, 'b{Enter}');
  await expectSheet(sheet('(width > 2px)', 'i, #t', '\n\nb {}'));
  // The element is a <p>, so the rule for b is shown but dimmed.
  await expect.poll(() => section('b').element.querySelector('.no-affect')).not.toBeNull();

  await pane.createNewRuleInViaInspectorStyleSheet();
  // The proposed selector joins the tag and the id of the selected element. Tab accepts it and
  // moves on to the first declaration.
  await expectEditing('p#t');
  await userEvent.keyboard('{Tab}');
  await expectEditing('');
  await userEvent.keyboard('animation:none{Enter}');
  await expectSheet('p#t {\n    animation: none;\n}', 'inspector-stylesheet');
  await expectEditing('');
  await userEvent.keyboard('{Escape}');
  // With its id and tag, "p#t" is more specific than "#t", so the animation in the older rule must
  // be struck out.
  await expect.poll(() => section('i, #t').rows()[0].overloaded()).toBe(true);
  expect(await pane.getFormattedChanges()).toContain('animation: none;');
});

test('what is typed after a new rule has moved to its place among the others still goes into it', async () => {
  // "#t.a" has an id and a class and so beats "p#t", with an id and a tag. The new rule cannot
  // stay on top once the sections are sorted.
  const {pane, section, expectSheet, expectEditing} = await openStylePanes('#t.a {top: 0}');
  await pane.createNewRuleInViaInspectorStyleSheet();
  await expectEditing('p#t');
  await userEvent.keyboard('{Tab}color:red;');
  await expectEditing('');
  await userEvent.keyboard('{Escape}');
  // Index 2 is the place after sorting. The next keys are sent without a click, so the focus must
  // have moved along with the section.
  await expect.poll(() => pane.allSections().indexOf(section('p#t'))).toBe(2);
  await userEvent.keyboard('order:1;');
  // Text typed on a focused section is inserted at the top of the rule, which puts order before
  // the earlier color.
  await expectSheet('p#t {\n    order: 1;\n    color: red;\n}', 'inspector-stylesheet');
});

test('a rule that overrides others since its selector was edited strikes them out, and stays where it is', async () => {
  const {rows, section} = await openStylePanes(
    '.a {order: 0; & i {} order: 1}\np.a {order: 2}\n.a::after {top: 0}\np::after {top: 1px}',
  );
  // Gives the value of each order and top row with whether it is struck out, in the order of the
  // pane, so one comparison covers both marks and positions.
  const shown = () =>
    rows().flatMap(({property: {name, value}, listItemElement: {classList}}) =>
      /^(order|top)$/.test(name) ? `${value} ${classList.contains('overloaded')}` : [],
    );
  // "p.a" outranks ".a", so its 2 applies. Within ".a" the 1 after the nested rule beats the 0
  // before it. For the pseudo-element, the class outranks the tag.
  expect(shown()).toEqual(['2 false', '1 true', '0 true', '0 false', '1px true']);
  await userEvent.click(section('.a').header.selectorElement);
  await userEvent.keyboard('#t{Enter}');
  // With an id the edited rule wins, so 2 is struck out and 1 is not. The rows keep their places,
  // although a fresh sort would put the winner first.
  await expect.poll(shown).toEqual(['2 true', '1 false', '0 true', '0 false', '1px true']);
  await userEvent.click(section('p::after').header.selectorElement);
  await userEvent.keyboard('#t::after{Enter}');
  await expect.poll(shown).toEqual(['2 true', '1 false', '0 true', '0 true', '1px false']);
});

test('the keys stay with a rule that has moved, also after an undo, and go nowhere once it is gone', async () => {
  const {pane, rows, expectSheet, section, undo} = await openStylePanes('#t {order: 1}\n.a {order: 2}\np.a {order: 3}');
  // Compares the order values from top to bottom, which shows where the three rules stand in the
  // pane.
  const expectOrder = (...values: string[]) =>
    expect
      .poll(() => rows().flatMap(({property}) => (property.name === 'order' ? property.value : [])))
      .toEqual(values);
  await userEvent.click(section('.a').header.selectorElement);
  await userEvent.keyboard('#t{Enter}');
  await expectSheet('#t {order: 1}\n#t {order: 2}\np.a {order: 3}');
  await pane.rebuildAfter(async () => {});
  // Both rules now have the selector "#t". The later one wins and is shown first, so the edited
  // rule has moved from the bottom to the top.
  await expectOrder('2', '1', '3');
  await userEvent.keyboard('top:0;{Escape}');
  await expectSheet('#t {order: 1}\n#t {top: 0;order: 2}\np.a {order: 3}');
  await undo();
  // The first undo removed "top: 0" and this one restores the selector. Wrapping it in a rebuild
  // makes sure that the sections are sorted again before the next keys.
  await pane.rebuildAfter(undo);
  await expectOrder('1', '3', '2');
  await userEvent.keyboard('left:0;');
  await expectSheet('#t {order: 1}\n.a {left: 0;order: 2}\np.a {order: 3}');
  await userEvent.keyboard('{Escape}');

  await userEvent.click(section('.a').header.selectorElement);
  await userEvent.keyboard('i{Enter}');
  await expectSheet('#t {order: 1}\ni {left: 0;order: 2}\np.a {order: 3}');
  await pane.rebuildAfter(async () => {});
  // "i" does not match the paragraph, so the rebuild drops the edited rule from the pane.
  await expectOrder('1', '3');
  await userEvent.keyboard('right:0;');
  // Unchanged: the keys must not fall through to whichever section has taken the place of the old
  // one.
  await expectSheet('#t {order: 1}\ni {left: 0;order: 2}\np.a {order: 3}');
});

test('a rule whose edited condition is no longer met is dimmed and overrides nothing', async () => {
  const conditions = [
    ['@media', '(width > 1px)', '(width > 99999px)'],
    ['@supports', '(top: 0)', '(top: top)'],
    ['@container', '(width > 2px)', '(width > 88888px)'],
    ['@scope', '(html)', '(i)'],
  ];
  const css = ['body { container-type: inline-size }', '.a { order: 0 }'];
  css.push(...conditions.map(([type, text], index) => `${type} ${text} { .a { order: ${index + 1} } }`));
  const {page, pane, rows} = await openStylePanes(css.join('\n'));
  const shown = () =>
    rows()
      .filter(({property}) => property.name === 'order')
      .map(row => (row.listItemElement.closest('.no-affect') ? 'dimmed' : row.overloaded() ? 'crossed' : ''));
  // Starts with the last at-rule, which currently wins with order 4. Each edit switches off the
  // winner, so the computed order falls from 3 to 0 over the four rounds.
  for (const [index, [, text, unmet]] of conditions.toReversed().entries()) {
    await userEvent.click(deepQuery(pane.element, '.query-text').find(query => query.textContent === text)!);
    await userEvent.keyboard(`${unmet}{Enter}`);
    await expect.poll(() => page.evaluate('getComputedStyle(t).order')).toBe(`${3 - index}`);
    // Five rows, winner first. After the first round they are one dimmed, one that applies and
    // three crossed out; after the last, four dimmed and one that applies.
    const expected = Array.from({length: 5}, (_, i) => (i <= index ? 'dimmed' : i === index + 1 ? '' : 'crossed'));
    await expect.poll(shown).toEqual(expected);
  }
});

test('a rule whose edited selector still matches goes on applying, whatever kind of selector that is', async () => {
  // The rules come in pairs of which the second wins, for pseudo-elements, scopes and nesting. A
  // wrong match or rank after an edit would change which of the two is struck out.
  const css = `
    .a::after { content: ""; order: 1 } #t::after { order: 2 }
    .a::selection { color: red } #t::selection { color: blue }
    .a::first-line { color: red } #t::first-line { color: blue }
    @scope (#t) { .a:scope { order: 1 } #t:scope { order: 2 } }
    section { color: red; & .a { top: 1px } & > #t { top: 2px } color: blue }`;
  // A declarative shadow root, attached by the parser. The test uses one around the paragraph for
  // "::slotted" and one inside it for ":host".
  const host = (part: string) => `<template shadowrootmode="open"><style>${part}</style><slot></slot></template>`;
  const {pane, section, rows} = await openStylePanes(
    css,
    `<section>${host('::slotted(*) { left: 1px } ::slotted(#t) { left: 2px }')}
      <p id="t" class="a">${host(':host { right: 1px } :host(#t) { right: 2px }')}text</p></section>`,
  );
  const marks = () =>
    rows().map(({property, listItemElement}) => {
      const state = listItemElement.closest('.no-affect') ? 'dimmed' : listItemElement.classList.contains('overloaded');
      return `${property.name} ${property.value} ${state}`;
    });
  const edit = async (from: string, to: string): Promise<void> => {
    await userEvent.click(section(from).header.selectorElement);
    await userEvent.keyboard(`${to}{Enter}`);
    await expect.poll(() => section(to)).toBeDefined();
    // Runs after the operations queued before it, so the marks are read when the edit is complete.
    await pane.runUserOperation(async () => {});
  };
  const before = marks();
  // Each entry has the old selector, one that does not match and one that matches again. The last
  // differs from the first in its text, while the winners must stay the same.
  for (const [from, unmatched, to] of [
    ['#t::after', '#b::after', 'p#t::after'],
    ['#t::selection', '#b::selection', 'p#t::selection'],
    ['#t::first-line', '#b::first-line', 'p#t::first-line'],
    ['#t:scope', '#b:scope', ':scope#t'],
    ['& > #t', '& > #b', '& > p#t'],
    ['section', 'nav', 'section, b'],
    ['::slotted(#t)', '::slotted(#b)', '::slotted(p#t)'],
    [':host(#t)', ':host(#b)', ':host(p#t)'],
  ]) {
    await edit(from, unmatched);
    // The step through a selector that does not match proves that the marks react at all, so the
    // later comparison cannot pass on stale ones.
    await expect.poll(() => section(unmatched).element.querySelector('.no-affect')).not.toBeNull();
    await edit(unmatched, to);
    // The message names the selector, which tells the rounds of the loop apart when one fails.
    await expect.poll(marks, {message: to}).toEqual(before);
  }
});

test('a rule is inserted below another where the browser takes it, whatever is around the other', async () => {
  // The rule below which a new one is added lies within a layer, within two nested conditions,
  // within a scope, nested in another rule, or at the top level.
  const sheet = [
    '@layer l { .a {order: 1} }',
    '@media all { @supports (top: 0) { #t {order: 2} } i {} }',
    '@scope (html) { p {order: 3} }',
    'body { @media all { p#t {order: 4} } }',
    '.b, p.a { order: 5 }',
  ];
  const {rows, expectSheet} = await openStylePanes(sheet.join('\n'));
  const results = [
    `${sheet[0]}\n\nb0 {}`,
    sheet[1].replace(' i', '\n\nb1 {} i'),
    `${sheet[2]}\n\nb2 {}`,
    `${sheet[3]}\n\nb3 {}`,
    `${sheet[4]}\n\nb4 {}`,
  ];
  for (const [index, result] of results.entries()) {
    // The pane is rebuilt once the rule before has been written.
    const section = () =>
      rows()
        .find(({property}) => property.value === `${index + 1}`)!
        .section().element;
    await userEvent.hover(section());
    await userEvent.click(section().querySelector('.new-rule-toolbar')!);
    // The proposed selector must have the focus before typing starts, or the keys would go
    // elsewhere.
    await expect.poll(() => deepActiveElement(document)?.textContent).toBe('p#t');
    await userEvent.keyboard(`b${index}{Enter}`);
    // The insertion stays in the sheet, so the expected text for the next round has to include it.
    sheet[index] = result;
    await expectSheet(sheet.join('\n'));
  }
});

test('a new rule whose selector the page refuses stays open until it is corrected or cancelled', async () => {
  const css = rule('top: 0;');
  const {section, pane, expectSheet, expectEditing} = await openStylePanes(css);
  // The first round turns "p:hovv" into "p:hover" and adds a rule. The second is cancelled and
  // must leave the sheet of the first as it was.
  for (const [correction, result] of [
    ['{Backspace}er{Enter}', `${css}\n\np:hover {}`],
    ['{Escape}', `${css}\n\np:hover {}`],
  ]) {
    await userEvent.hover(section('.a').element);
    await userEvent.click(section('.a').element.querySelector('.new-rule-toolbar')!);
    await expectEditing('p#t');
    await userEvent.keyboard('p:hovv{Enter}');
    // The section is still found under the proposed "p#t", while its field keeps the refused text
    // for correction.
    await expect.poll(() => section('p#t')?.element.querySelector('.exclamation-mark')).toBeTruthy();
    await expectEditing('p:hovv');
    await userEvent.keyboard(correction);
    await expectSheet(result);
    // Neither ending may leave an unwritten section behind.
    await expect.poll(() => pane.allSections().some(each => each.isBlank())).toBe(false);
  }
});

test('an edited selector or condition that the page refuses stays open, and Escape brings back the old one', async () => {
  const css = `@supports (top: 0) {\n${rule('top: 0;')}\n}`;
  const {section, expectSheet, expectEditing} = await openStylePanes(css);
  // Kept for the whole test, as these edits are expected to update the section in place.
  const {element, header} = section('.a');
  const condition = deepQuery(element, '.query-text')[0];
  const corrected = css.replace('.a', '.a:hover');
  // The correction completes the refused text: ".a:hovv" becomes ".a:hover", and "(top: 0" gets
  // its parenthesis.
  for (const [part, old, refused, correction] of [
    [header.selectorElement, '.a', '.a:hovv', '{Backspace}er{Enter}'],
    [condition, '(top: 0)', '(top: 0', '){Enter}'],
  ] as const) {
    // Escape comes first, so the next round can check that the old text is back before it tries
    // the correction.
    for (const keys of ['{Escape}', correction]) {
      expect(part.textContent).toBe(old);
      await userEvent.click(part);
      await userEvent.keyboard(`${refused}{Enter}`);
      await expect.poll(() => deepQuery(element, '.exclamation-mark').length).toBe(1);
      await expectEditing(refused);
      await userEvent.keyboard(keys);
      await expect.poll(() => deepQuery(element, '.exclamation-mark').length).toBe(0);
    }
    // Holds after both entries, because the corrected condition is the same as the old one and
    // just the selector has changed.
    await expectSheet(corrected);
  }
});

test('what is typed while the page is still answering goes into the next field', async () => {
  const {pane, row, section, expectSheet} = await openStylePanes(rule('top: 0;'));
  // Makes the pane wait as if for a slow answer and returns the function that ends the wait.
  const delay = (): (() => void) => {
    const answer = Promise.withResolvers<void>();
    void pane.runUserOperation(() => answer.promise);
    return answer.resolve;
  };
  let answer = delay();
  await userEvent.click(row('top').valueElement);
  // Goes through three declarations while nothing can be written. The Backspace also has to work
  // on a name whose field the pane has not confirmed yet.
  await userEvent.keyboard('1px;lefx{Backspace}t:2px;order:3;');
  answer();
  const changed = rule('top: 1px;', 'left: 2px;', 'order: 3;');
  await expectSheet(changed);
  await userEvent.keyboard('{Escape}');

  answer = delay();
  await userEvent.hover(section('.a').element);
  await userEvent.click(section('.a').element.querySelector('.new-rule-toolbar')!);
  await userEvent.keyboard('.a{Enter}bottom:4px;');
  answer();
  // The helper indents by two blanks and the string brings two more, so the declaration of the new
  // rule is expected with four.
  await expectSheet(`${changed}\n\n${rule('  bottom: 4px;')}`);
  await userEvent.keyboard('{Escape}');

  answer = delay();
  // Not awaited, since the keys must arrive before the new rule exists.
  void pane.createNewRuleInViaInspectorStyleSheet();
  await userEvent.keyboard('p{Enter}order:5;');
  answer();
  await expectSheet('p {\n    order: 5;\n}', 'inspector-stylesheet');
});

test('a write that throws leaves the pane following the page', async () => {
  const {page, row, errors} = await openStylePanes(rule('top: 0;'));
  // The failure below is expected to be reported, so this one report is swallowed.
  errors.mockImplementationOnce(() => {});
  vi.spyOn(row('top').property, 'setText').mockRejectedValue(new Error('broken'));
  // Awaiting this shows that the rejection does not reach the caller; it is reported instead.
  await row('top').applyStyleText('top: 1px', true);
  expect(errors).toHaveBeenCalledOnce();
  errors.mockClear();
  // A change made by the page itself has to appear, so the failed write must not leave the pane
  // busy.
  await page.evaluate('t.style.left = "3px"');
  await expect.poll(() => row('left')?.property.value).toBe('3px');
});

test('a rule that another inspector has changed is shown as it is once an edit is refused, and can then be edited', async () => {
  const {page, row, expectSheet} = await openStylePanes(rule('top: 1px;', 'left: 1px;'));
  // Talks to the browser directly, bypassing the pane. The DOM domain has to be enabled before
  // CSS, and the document requested before nodes can be queried.
  await page.send('DOM.enable');
  await page.send('CSS.enable');
  const {root} = await page.send('DOM.getDocument');
  const {nodeId} = await page.send('DOM.querySelector', {nodeId: root.nodeId, selector: '#t'});
  const {matchedCSSRules} = await page.send('CSS.getMatchedStylesForNode', {nodeId});
  // The last matched rule is the one of highest priority, here ".a". Its range covers the text
  // between the braces.
  const {styleSheetId, range} = matchedCSSRules.at(-1).rule.style;
  await page.send('CSS.setStyleTexts', {edits: [{styleSheetId, range, text: '\n  top: 2px;\n  left: 1px;\n'}]});

  await userEvent.click(row('left').valueElement);
  await userEvent.keyboard('3px{Enter}');
  // The write of left was based on outdated text and is refused. In return the pane fetches the
  // rule, which brings up the 2px that it did not know of.
  await expect.poll(() => row('top').property.value).toBe('2px');
  await userEvent.click(row('left').valueElement);
  await userEvent.keyboard('4px{Enter}');
  await expectSheet(rule('top: 2px;', 'left: 4px;'));
});

test('the only declaration of a nested block can be disabled, enabled, removed and brought back', async () => {
  // The blanks around the inner block are part of the expected text, so an edit must replace
  // nothing but the declaration between them.
  const sheet = (block: string): string => `.a { top: 0; @media all { ${block} } }`;
  const {row, pane, expectSheet, undo} = await openStylePanes(sheet('left: 1px;'));
  const toggle = () => userEvent.click(row('left').listItemElement.querySelector('input')!);
  await toggle();
  await expectSheet(sheet('/* left: 1px; */'));
  // With its declaration in a comment the block is empty for the browser, yet the row has to stay
  // so that it can be enabled again.
  await expect.poll(() => row('left')?.property.disabled).toBe(true);
  expect(await pane.getFormattedChanges()).toContain('/* left: 1px; */');
  await toggle();
  await expectSheet(sheet('left: 1px;'));
  // Disabling and enabling were two steps. After two undos the declaration is enabled, as it was
  // at the start.
  await pane.rebuildAfter(undo);
  await pane.rebuildAfter(undo);
  await expectSheet(sheet('left: 1px;'));
  await userEvent.click(row('left').nameElement);
  await userEvent.keyboard('{Backspace}{Enter}');
  await expectSheet(sheet(''));
  await expect.poll(() => row('left')).toBeUndefined();
});

test('declarations beside nested rules are written where they stand, marked if invalid, and brought back', async () => {
  const rules = [
    '#t { & b { top: 0 } }',
    '.a { & b { top: 0 } order: 1 }',
    'p{order:2;@media all{width:1px;height:2px}}',
  ];
  const {page, pane, section, row, rows, expectSheet, undo} = await openStylePanes(rules.join('\n'));
  const states = [rules];
  // Records the sheet with one rule replaced, then closes the field and waits for the pane, so
  // that the next edit starts from current rows.
  const expectRule = async (index: number, text: string): Promise<void> => {
    states.push(states.at(-1)!.with(index, text));
    await expectSheet(states.at(-1)!.join('\n'));
    await userEvent.keyboard('{Escape}');
    await expect.poll(() => pane.isEditingStyle).toBe(false);
    await pane.updateComplete;
  };
  section('#t').element.focus();
  await userEvent.keyboard('order: 3; left: 4px{Enter}');
  // The typed line makes two declarations and thus two undo steps. The state between them is not
  // checked on the way, so it is added by hand for the loop at the end.
  states.push(states[0].with(0, '#t {order: 3; & b { top: 0 } }'));
  await expectRule(0, '#t {order: 3;left: 4px; & b { top: 0 } }');

  const value = (text: string) => rows().find(({property}) => property.value === text)!;
  value('1').startEditingValue();
  await userEvent.keyboard('1pxx{Enter}');
  await expectRule(1, '.a { & b { top: 0 } order: 1pxx }');
  // An invalid value is written as typed, and the row is marked through parsedOk.
  await expect.poll(() => value('1pxx')?.property.parsedOk).toBe(false);

  row('width').startEditingValue();
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(() => page.evaluate('getComputedStyle(t).width')).toBe('2px');
  await userEvent.keyboard('{Escape}');
  // The cancelled preview must leave the tight spelling as it was. The same edit is then repeated
  // and committed.
  await expectSheet(states.at(-1)!.join('\n'));
  row('width').startEditingValue();
  await userEvent.keyboard('{ArrowUp}{Enter}');
  await expectRule(2, 'p{order:2;@media all{ width: 2px;height:2px}}');

  // Four edits were committed, so four undos follow, newest first. The cancelled preview must not
  // need one of its own.
  for (const state of states.slice(0, -1).reverse()) {
    await pane.rebuildAfter(undo);
    await expectSheet(state.join('\n'));
  }
});

test('the file of a document follows the edits of its inline sheets, and previews that are taken back', async () => {
  // The complete text of the document, with the declarations of the rule and of its nested block
  // left open.
  const html = (own: string, nested: string): string =>
    `<!doctype html><link rel="stylesheet" href="a.css"><style>.a{${own};@media all{${nested}}}</style><p id="t" class="a">`;
  // The expression cuts off what precedes the style element, so only the rest is passed as the
  // body. The expected file begins with the part cut off.
  const {page, row} = await openStylePanes('', html('top:1px', 'left:1px').replace(/^.*?(?=<style>)/, ''));
  const {url} = page;
  // The workspace learns of the document at some point after loading, so the look-up is repeated
  // until it succeeds.
  const file = await vi.waitUntil(() => WorkspaceImpl.instance().uiSourceCodeForURL(url as never));
  // The second entry leaves its edit open at 3px. The third has no name, so it starts no edit and
  // its Escape withdraws that preview; the file must then return to "left:1px" exactly.
  for (const [name, keys, text] of [
    ['top', '{ArrowUp}{Enter}{Escape}', html('top: 2px', 'left:1px')],
    ['left', '{ArrowUp}{ArrowUp}', html('top: 2px', ' left: 3px;')],
    ['', '{Escape}', html('top: 2px', 'left:1px')],
    ['left', '{ArrowUp}{Enter}{Escape}', html('top: 2px', ' left: 2px;')],
  ]) {
    row(name)?.startEditingValue();
    await userEvent.keyboard(keys);
    await expect.poll(() => file.workingCopy()).toBe(text);
  }
});

test('each popover editor previews; Escape restores, Enter is one undo step, and no change writes nothing', async () => {
  const declarations = [
    'background: url("a b.png") #ff0000;',
    'transition: top 1s ease;',
    'box-shadow: var(--s);',
    'rotate: 45deg;',
    '--s: 1px 2px red;',
  ];
  // Puts a further declaration on the line of "--s", where a formatted rule would not have it.
  // This shows later whether the rule was written or left alone.
  const css = rule(...declarations).replace('\n}', ' --unformatted:1;\n}');
  const {row, pane, expectSheet, undo} = await openStylePanes(css);
  // A real write puts the further declaration on its own line. The original sheet still has it on
  // the line above, so the two cannot be confused.
  const changed = (index: number, text: string): string => rule(...declarations.with(index, text), '--unformatted:1;');
  const find = async (root: Element, selector: string): Promise<HTMLElement> =>
    await vi.waitUntil(() => deepQuery(root, selector)[0]);
  // Each entry has the property, its swatch, a control in the popover, the keys for it and the
  // result. ArrowUp adds 1 to the colour or the first length, and the shadow taken from "var(--s)"
  // is written out in full.
  const editors = [
    [
      'background',
      '.color-swatch-inner',
      '.spectrum-text-hex input',
      '{ArrowUp}',
      'background: url("a b.png") #FF0001;',
    ],
    ['transition', '.bezier-swatch-icon', '.bezier-preset-category', '', 'transition: top 1s linear;'],
    ['box-shadow', '.shadow-swatch-icon', '.shadow-editor-text-input', '{ArrowUp}', 'box-shadow: 2px 2px red;'],
  ];
  // The index also selects the declaration that changes, so the editors have to stand in the order
  // of the declarations.
  for (const [index, [name, swatch, control, keys, result]] of editors.entries()) {
    for (const ending of ['unchanged', '{Escape}', '{Enter}']) {
      await userEvent.click(await find(row(name).listItemElement, swatch));
      const element = await find(document.body, control);
      if (ending !== 'unchanged') {
        await userEvent.click(element);
        // For the curve a click on the preset is the whole change, so a key without effect is
        // pressed.
        await userEvent.keyboard(keys || '{Shift}');
        await expectSheet(changed(index, result));
      }
      await userEvent.keyboard(ending === 'unchanged' ? '{Enter}' : ending);
      await expectSheet(ending === '{Enter}' ? changed(index, result) : css);
      // Waits until the popover has let go of the row, as the next round opens it again.
      await expect.poll(() => row(name).writer.isDirty() || pane.isEditingStyle).toBe(false);
    }
    // As the shortcut does it. Otherwise an update that began before could be the one that is waited for.
    await pane.rebuildAfter(undo);
    // One undo has to remove everything that the Enter round wrote, previews included.
    await expectSheet(css);
  }
  await userEvent.click(await find(row('rotate').listItemElement, 'rorezuvu-css-angle-swatch'));
  await userEvent.keyboard('{ArrowUp}{Escape}');
  // The angle behaves differently from the popovers above: Escape closes its clock and the stepped
  // value stays.
  await expectSheet(changed(3, 'rotate: 46deg;'));
});

test('an edit stays open while the page replaces its style sheet, as after a save, and ends in the new one', async () => {
  const {page, pane, row, expectEditing} = await openStylePanes(
    '.a{left:0}',
    '<style id="s">.a{left:1px;left:2px;color:#ff0000}</style><p id="t" class="a">text</p>',
  );
  // When a picker has closed, the pointer rests on a name, whose tooltip would hide the next swatch.
  documentationOnHoverSetting().set(false);
  // Joins the declarations of all ".a" sections in the order of the pane, so a change that lands
  // in the wrong sheet or place shows up.
  const declarations = () =>
    pane
      .allSections()
      .filter(each => each.headerText() === '.a')
      .flatMap(each => each.rows().map(({property}) => `${property.name}:${property.value}`))
      .join(';');
  const editText = async (keys: string) => {
    const rows = row('color').section().rows();
    // The rule has two declarations called left. The last is the one edited, and it has to be
    // found again in the replaced sheet.
    rows.findLast(({property}) => property.name === 'left')!.startEditingValue();
    await userEvent.keyboard(keys);
  };
  const editLast = async (keys: string) => {
    // For "lime;order:1;width:2px" the text after the last separator is "2px", the content
    // expected in the open field.
    row('color').startEditingValue();
    await userEvent.keyboard(keys);
    // By then, the declarations before the last one have been written.
    await expectEditing(keys.split(/[:;]/).at(-1));
  };
  const pick = async (keys: string) => {
    await userEvent.click(await vi.waitUntil(() => deepQuery(row('color').listItemElement, '.color-swatch-inner')[0]));
    await userEvent.click(await vi.waitUntil(() => deepQuery(document.body, '.spectrum-text-hex input')[0]));
    await userEvent.keyboard(keys);
  };
  const save = async (declarations: string) => {
    // Moving the element and setting its text both give it a new sheet. At the start of the head
    // it comes before the other sheet, so "left:0" wins and is listed first.
    await page.evaluate(`document.head.prepend(s); s.textContent = ".a{${declarations}}"`);
    // Longer than the pane needs to fetch the rules.
    await new Promise(resolve => setTimeout(resolve, 300));
  };
  // Each entry has a way to edit, the keys typed before the save, the saved declarations, the keys
  // that end the edit, and the outcome. Where Shift alone was pressed nothing was edited, so the
  // saved values have to win. The picker goes on from its own value: two steps from FF0000 give
  // FF0002.
  for (const [edit, keys, saved, end, result] of [
    [
      editText,
      '3px',
      'top:1px;left:1px;left:2px;color:#ff0000',
      '{Enter}{Escape}',
      'top:1px;left:1px;left:3px;color:#ff0000',
    ],
    [editText, '{Shift}', 'left:1px;left:4px;color:#ff0000', '{Tab}{Escape}', 'left:1px;left:4px;color:#ff0000'],
    // What is typed next is a new declaration, and replaces none that the page has added.
    [editLast, 'lime', 'color:#ff0000;top:1px', ';order:1{Enter}{Escape}', 'color:lime;top:1px;order:1'],
    [
      editLast,
      'lime;order:1;width:2px',
      'left:1px;color:#ff0000;top:1px;',
      ';order:3{Enter}{Escape}',
      'left:1px;color:#ff0000;width:2px;top:1px;order:3',
    ],
    [pick, '{ArrowUp}', 'top:1px;color:#ff0000', '{ArrowUp}{Enter}', 'top:1px;color:#FF0002'],
    [pick, '{ArrowUp}', 'top:2px;color:#ff0000', '{Escape}', 'top:2px;color:#ff0000'],
    [pick, '{Shift}', 'top:3px;color:#0000ff', '{Enter}', 'top:3px;color:#0000ff'],
  ] as const) {
    await edit(keys);
    await save(saved);
    await userEvent.keyboard(end);
    await expectEditing(undefined);
    await expect.poll(declarations).toBe(`left:0;${result}`);
  }
  await pick('{Shift}');
  // This time a script changes the sheet through its object model. The browser then rewrites the
  // rule, which is why the blue returns as rgb().
  await page.evaluate('s.sheet.cssRules[0].style.top = "4px"');
  await userEvent.keyboard('{Enter}');
  await expect.poll(declarations).toBe('left:0;top:4px;color:rgb(0, 0, 255)');

  // A click on another value, whose text is typed while the first one is still on its way.
  row('color').startEditingValue();
  await userEvent.keyboard('lime');
  await save('top:5px;color:#0000ff');
  await userEvent.click(row('top').valueElement);
  await userEvent.keyboard('6px{Enter}{Escape}');
  // Both edits have to reach the new sheet: the lime typed before the save and the 6px typed after
  // the click.
  await expect.poll(declarations).toBe('left:0;top:6px;color:lime');

  // The sheet is replaced while declarations are on their way into the old one.
  const answer = Promise.withResolvers<void>();
  // Keeps the typed declarations from being written, so that the save comes between typing and
  // writing.
  void pane.runUserOperation(() => answer.promise);
  row('color').startEditingValue();
  await userEvent.keyboard('red;order:1;width:2px');
  await save('top:7px;color:#0000ff');
  answer.resolve();
  // The last value is still open after the first two declarations have gone to the new sheet, and
  // Enter completes it there.
  await expectEditing('2px');
  await userEvent.keyboard('{Enter}{Escape}');
  await expect.poll(declarations).toBe('left:0;top:7px;color:red;order:1;width:2px');
});

test("another unit that an angle's swatch shows is written when its clock closes", async () => {
  const {row, expectSheet} = await openStylePanes(rule('rotate: 45deg;'));
  const [swatch] = deepQuery(row('rotate').listItemElement, 'rorezuvu-css-angle-swatch');
  // Shift with a click changes the displayed unit without opening the clock. A quarter turn is
  // 90deg or 100grad, so 45deg becomes 50grad.
  await userEvent.click(swatch, {modifiers: ['Shift']});
  await userEvent.click(swatch);
  // Closing the clock is what writes the value; no step was made in between.
  await userEvent.keyboard('{Escape}');
  await expectSheet(rule('rotate: 50grad;'));
});

test("the tooltip of a selector doesn't hide the declarations below", async () => {
  const {row, section, expectSheet} = await openStylePanes(rule('top: 0;', 'left: 0;'));
  await userEvent.hover(section('.a').header.selectorElement);
  const tooltip = await vi.waitUntil(() => deepQuery(section('.a').header.element, ':popover-open')[0]);
  // The tooltip has to end above the first declaration, or it would catch the click on the
  // checkbox that follows.
  expect(tooltip.getBoundingClientRect().bottom).toBeLessThan(row('top').listItemElement.getBoundingClientRect().top);
  await userEvent.click(row('top').listItemElement.querySelector('input')!);
  await expectSheet(rule('/* top: 0; */', 'left: 0;'));
});

test('a click on a swatch edits no text, whatever was clicked before', async () => {
  const {row, pane} = await openStylePanes(rule('display: flex;', 'color: red;'));
  // Opens the flexbox editor, which Escape closes, so that a click outside the text comes before
  // the one on the swatch.
  await userEvent.click(row('display').listItemElement.querySelector('.styles-pane-button')!);
  await userEvent.keyboard('{Escape}');
  await userEvent.click(await vi.waitUntil(() => deepQuery(row('color').listItemElement, '.color-swatch-inner')[0]));
  await expect.poll(() => deepQuery(document.body, '.spectrum-color').length).toBe(1);
  // No field may be open beside the picker, or the two would edit the same declaration.
  expect(deepQuery(pane.element, '.child-editing')).toEqual([]);
  await userEvent.keyboard('{Escape}');
});

test('the flexbox editor shows and edits the last enabled declaration', async () => {
  const before = ['display: flex;', 'flex-wrap: nowrap;'];
  // Three declarations of one property: an enabled nowrap, an enabled wrap that wins, and a
  // disabled nowrap at the end that must not be taken for the current value.
  const {row, pane, expectSheet} = await openStylePanes(
    rule(...before, 'flex-wrap: wrap;', '/* flex-wrap: nowrap; */'),
  );
  // The rows are rebuilt while the editor opens.
  const model = pane.computedStyleModel();
  // Forces a rebuild between the click and the answer, so the editor cannot rely on the row that
  // was clicked. The replacement counts for one call; the inner call reaches the real method.
  vi.spyOn(model, 'fetchComputedStyle').mockImplementationOnce(async () => {
    const rebuilt = pane.once('StylesUpdateCompleted');
    pane.rebuildWhenIdle();
    await rebuilt;
    return await model.fetchComputedStyle();
  });
  const click = async (title: string): Promise<void> =>
    await userEvent.click(await vi.waitUntil(() => deepQuery(document.body, `button[title="${title}"]`)[0]));
  await userEvent.click(row('display').listItemElement.querySelector('.styles-pane-button')!);
  // The title proves that wrap is seen as the current value. Removing it leaves the disabled
  // declaration alone.
  await click('Remove flex-wrap: wrap');
  await click('Add align-items: center');
  await expectSheet(rule(...before, '/* flex-wrap: nowrap; */', 'align-items: center;'));
  // With wrap gone, the first nowrap is the last enabled one. The editor has to follow the sheet
  // while it stays open.
  await click('Remove flex-wrap: nowrap');
  await expectSheet(rule(before[0], '/* flex-wrap: nowrap; */', 'align-items: center;'));
});

test('the font editor converts units by the page, and adds and removes declarations', async () => {
  // The button of the font editor depends on this experiment; the other experiments read as off
  // during the test.
  vi.spyOn(experiments, 'isEnabled').mockImplementation(name => name === 'font-editor');
  onTestFinished(() => vi.mocked(experiments.isEnabled).mockRestore());
  // The parent's size decides what an em is: 25px divided by 10px gives 2.5em.
  const parent = 'body {font-size: 10px}\n';
  const {section, expectSheet} = await openStylePanes(parent + rule('line-height: 2;', 'font-size: 25px;'));
  await userEvent.click(section('.a').element.querySelector('.sidebar-pane-section-toolbar rorezuvu-button')!);
  const control = (label: string) => vi.waitUntil(() => deepQuery(document.body, `[aria-label="${label}"]`)[0]);
  // An emptied value removes the declaration, so line-height is gone from the expected rule.
  await userEvent.clear(await control('line-height value'));
  await userEvent.selectOptions(await control('font-size unit'), 'em');
  await userEvent.selectOptions(await control('Font family'), 'Times New Roman');
  await expectSheet(parent + rule('font-size: 2.5em;', 'font-family: "Times New Roman";'));
});

test('arrow keys step through the controls of a section and on to the next section', async () => {
  // Besides the rule the element has a style attribute, which gives two sections to step between.
  const {section} = await openStylePanes(rule('order: var(--o);', '--o: 1;'), '<p id="t" class="a" style="top: 0">');
  const focused = () => deepActiveElement(document);
  section('element.style').element.focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(focused()).toBe(section('element.style').element.querySelector('input'));
  // Pressed on a control and not on the section itself, ArrowDown still goes to the next section.
  await userEvent.keyboard('{ArrowDown}');
  expect(focused()).toBe(section('.a').element);
  // The first step reaches the checkbox, the second the name within var(), which is a control of
  // its own.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  expect(focused()?.textContent).toBe('--o');
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}');
  expect(focused()).toBe(section('.a').element);
});

test('arrow keys reach the swatch of a colour, and Enter opens its picker', async () => {
  const {section} = await openStylePanes(rule('color: red;'));
  section('.a').element.focus();
  // The first step is the checkbox and the second the swatch, so no mouse is needed to open the
  // picker.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{Enter}');
  await expect.poll(() => deepQuery(document.body, '.spectrum-color').length).toBe(1);
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => deepQuery(document.body, '.spectrum-color').length).toBe(0);
});
