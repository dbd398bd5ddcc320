/*
 * Drives the inline editors in a real browser page with keys, clicks and drags, and checks the CSS
 * text they report. Each test gets a fresh page, popover helper and anchor button. Most open their
 * editor through the helper, so the closing rules of the popover apply while they run; the angle
 * swatch is put straight into the page. Where an editor waits for fonts or a conversion factor,
 * the test polls for the result.
 */
import {beforeEach, expect, onTestFinished, test, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {drag} from '#testing/drag.ts';
import {setUpPage} from '#testing/page.ts';
import {LINEAR_BEZIER} from '#ui/legacy/dom/Geometry.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {AnimationTimingModel} from './AnimationTimingModel.ts';
import {BezierEditor} from './BezierEditor.ts';
import {CSSAngle} from './CSSAngle.ts';
import {CSSLength} from './CSSLength.ts';
import {CSSShadowEditor} from './CSSShadowEditor.ts';
import {FontEditor} from './FontEditor.ts';
import {SwatchPopoverHelper} from './SwatchPopoverHelper.ts';

let helper: SwatchPopoverHelper;
let anchor: HTMLButtonElement;
beforeEach(() => {
  setUpPage();
  helper = new SwatchPopoverHelper();
  anchor = document.body.createChild('button');
  anchor.textContent = 'open';
  // Vitest runs the function returned here after each test. hide does nothing if the test has
  // already closed the popover.
  return () => {
    helper.hide();
    anchor.remove();
  };
});

/**
 * Returns a query instead of elements, because editors replace elements when they redraw and a
 * kept reference would go stale.
 */
function open(editor: Widget): <T extends HTMLElement = HTMLInputElement>(selector: string) => T[] {
  helper.show(editor, anchor, () => {});
  return <T extends HTMLElement>(selector: string) => [...editor.contentElement.querySelectorAll<T>(selector)];
}

// Each row has a name, a way to close the popover, and whether the edit is to be kept. Escape is
// the one case that discards it.
test.each([
  ['Enter', () => userEvent.keyboard('{Enter}'), true],
  ['Escape', () => userEvent.keyboard('{Escape}'), false],
  ['a press outside', () => userEvent.click(anchor), true],
  ['the focus leaving', async () => anchor.focus(), true],
])('%s closes the popover once and gives the focus back', async (_name, close, commit) => {
  const onHidden = vi.fn();
  anchor.focus();
  helper.show(new BezierEditor(LINEAR_BEZIER), anchor, onHidden);
  expect(anchor.hasFocus()).toBe(false);
  await close();
  // A second hide must not call onHidden again, so exactly one call is expected below.
  helper.hide();
  expect(onHidden.mock.calls).toEqual([[commit]]);
  expect(anchor.hasFocus()).toBe(true);
});

test('the easing editor opens on its preset, steps through presets and follows a drag', async () => {
  const editor = new BezierEditor(AnimationTimingModel.parse('ease-in')!);
  const changes: string[] = [];
  editor.addEventListener('BezierChanged', ({data}) => changes.push(data));
  const all = open(editor);
  // ease-in is the second preset of its group, so a step back reaches the first, whose label is
  // expected next.
  await userEvent.click(all('.bezier-preset-modify')[0]);
  expect(all('.bezier-display-value')[0].textContent).toBe('Fast Out, Linear In');
  const curve = all('.bezier-curve')[0];
  const {left, top} = curve.getBoundingClientRect();
  // The drag ends left of the curve and above its top. The expected x of the first control point
  // stops at 0, while its y goes up to 1.25, since CSS limits only x to the range from 0 to 1.
  drag(curve, [
    [left + 60, top + 190],
    [left - 50, top + 23],
  ]);
  expect([changes[0], changes.at(-1)]).toEqual(['cubic-bezier(0.4, 0, 1, 1)', 'cubic-bezier(0, 1.25, 1, 1)']);
  // A dragged curve no longer counts as a preset.
  expect(all('.bezier-preset-selected')).toEqual([]);
});

test('a press on a line of a linear easing adds a point and a double press removes it', async () => {
  const editor = new BezierEditor(AnimationTimingModel.parse('linear')!);
  let text = '';
  editor.addEventListener('BezierChanged', ({data}) => (text = data));
  const all = open(editor);
  // The click hits the middle of the line from 0 to 1, so the new output is about 0.5. The pattern
  // leaves room for pixel rounding.
  await userEvent.click(all('.bezier-curve .linear-path')[0]);
  expect(text).toMatch(/^linear\(0 0%, 0\.(49|5|51) [\d.]+%, 1 100%\)$/);
  // Circle 1 is the added point, between the two end points. Without it the easing is a straight
  // line again, written as the keyword.
  for (const _press of [1, 2]) {
    drag(all('.bezier-curve circle')[1], [[0, 0]]);
  }
  expect(text).toBe('linear');
});

test('the shadow editor takes typed, stepped and dragged lengths, and never a negative blur', async () => {
  const lengths = {x: CSSLength.zero(), y: new CSSLength(2, 'em'), blur: CSSLength.zero()};
  const editor = new CSSShadowEditor();
  // A minimal model whose setters write into lengths, so that text() shows what the editor has
  // stored. As it is no box shadow, the spread field has to be hidden.
  editor.setModel({
    isBoxShadow: () => false,
    inset: () => false,
    offsetX: () => lengths.x,
    offsetY: () => lengths.y,
    blurRadius: () => lengths.blur,
    spreadRadius: CSSLength.zero,
    setInset() {},
    setOffsetX: length => (lengths.x = length),
    setOffsetY: length => (lengths.y = length),
    setBlurRadius: length => (lengths.blur = length),
    setSpreadRadius() {},
  });
  const text = (): string =>
    Object.values(lengths)
      .map(length => length.asCSSText())
      .join(' ');
  const all = open(editor);
  const [x, y, blur, spread] = all('.shadow-editor-text-input');
  expect(spread.checkVisibility()).toBe(false);
  // An arrow key steps by 1 and Shift makes it 10, in the unit of the field: 0 becomes 1px and 2em
  // becomes 12em.
  await userEvent.type(x, '{ArrowUp}');
  await userEvent.type(y, '{Shift>}{ArrowUp}{/Shift}');
  // The 5 has no unit yet, so the blur stays 0 until the click on another field completes it to
  // 5px.
  await userEvent.fill(blur, '5');
  expect(text()).toBe('1px 12em 0');
  await userEvent.click(x);
  expect(text()).toBe('1px 12em 5px');
  await userEvent.fill(blur, '-3px');
  expect(text()).toBe('1px 12em 5px');
  const {left, top} = all('canvas')[0].getBoundingClientRect();
  // The pointer goes 100 to the right and 90 up, but both offsets are expected to stop at 20. Each
  // keeps its own unit, and the blur ends at 0 and not below.
  drag(all('canvas')[0], [[left + 44 + 100, top + 44 - 90]], {shiftKey: true});
  expect(text()).toBe('20px -20em 0');
});

test('an angle changes its unit by Shift-click and is set on its clock', async () => {
  const angle = document.body.appendChild(new CSSAngle());
  onTestFinished(() => angle.remove());
  angle.style.marginLeft = '100px';
  angle.data = {angleText: '90deg', containingPane: document.body};
  const texts: string[] = [];
  angle.addEventListener('unitchanged', ({data}) => texts.push(data.value));
  angle.addEventListener('valuechanged', ({data}) => texts.push(data.value));
  const swatch = angle.shadowRoot!.querySelector('rorezuvu-css-angle-swatch')!;
  // Three clicks go from deg through grad and rad to turn without changing the angle: 90deg is
  // 100grad, 1.5708rad and 0.25turn.
  for (const _click of [1, 2, 3]) {
    await userEvent.click(swatch, {modifiers: ['Shift']});
  }
  await userEvent.click(swatch);
  // In turns the arrow key steps by 0.01, from 0.25 to 0.26.
  await userEvent.keyboard('{ArrowUp}');
  const clock = angle.shadowRoot!.querySelector('rorezuvu-css-angle-editor')!.shadowRoot!.querySelector('.clock')!;
  const {left, top, height} = clock.getBoundingClientRect();
  // The middle of the left edge is three quarters of the way round clockwise from the top, hence
  // 0.75turn.
  clock.dispatchEvent(new MouseEvent('mousedown', {clientX: left, clientY: top + height / 2, shiftKey: true}));
  expect(texts).toEqual(['100grad', '1.5708rad', '0.25turn', '0.26turn', '0.75turn']);
});

test('the font editor keeps the quotes of families and converts units', async () => {
  const editor = new FontEditor(
    new Map([
      ['font-family', `'Odd, 2', Arial, serif`],
      ['font-size', '+24px'],
    ]),
  );
  const changes: string[] = [];
  editor.addEventListener('FontChanged', ({data}) => changes.push(`${data.propertyName}: ${data.value}`));
  const all = open(editor);
  // The selects appear only after the computed fonts have been looked up. The comma inside the
  // quotes does not split the first family, and the empty entry at the end is the offered
  // fallback.
  await expect
    .poll(() => all('.font-selector-section select').map(({value}) => value))
    .toEqual(['Odd, 2', 'Arial', 'serif', '']);
  // Fallback 1 is Arial, so serif moves up to index 1, where the next line replaces it.
  await page.getByRole('button', {name: 'Delete Fallback 1'}).click();
  await userEvent.selectOptions(all('.font-selector-section select')[1], 'Courier New');
  await userEvent.selectOptions(all('.font-selector-section select')[0], 'inherit');
  expect(all('.font-selector-section select')).toHaveLength(1);
  await userEvent.selectOptions(all('.font-editor-select')[0], 'em');
  // The unit conversion is asynchronous. The rule's family keeps its single quotes while the newly
  // chosen one gets double quotes, and 24px turns into 1.5em at 16px per em.
  await expect
    .poll(() => changes)
    .toEqual([
      `font-family: 'Odd, 2', serif`,
      `font-family: 'Odd, 2', "Courier New"`,
      'font-family: inherit',
      'font-size: 1.5em',
    ]);
  // None of these steps may close the popover, not even the unit select being disabled while it
  // has the focus.
  expect(helper.isShowing()).toBe(true);
});

test('a change of unit leaves the focus where the user takes it meanwhile', async () => {
  const all = open(new FontEditor(new Map([['font-size', '24px']])));
  const [unit] = all('.font-editor-select');
  const [number] = all('input[type=number]');
  unit.focus();
  unit.value = 'em';
  // Dispatched by hand so that the next line can move the focus before the conversion has
  // finished.
  unit.dispatchEvent(new Event('change'));
  number.focus();
  await expect.poll(() => number.value).toBe('1.5');
  expect(number.hasFocus()).toBe(true);
});
