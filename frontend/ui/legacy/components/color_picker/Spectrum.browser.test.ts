/*
 * Drives the picker in a real browser page with pointer, keyboard and clipboard, and checks the
 * texts it announces, the stored palette and the contrast help. The shared opener prepares
 * settings and shortcuts, shows the picker in a popover and returns the recorded changes with
 * helpers to find and press elements. The last test calls the palette generator directly and needs
 * no picker.
 */
import {expect, onTestFinished, test} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import * as Color from '#core/common/color/Color.ts';
import {ContrastInfo} from '#core/common/color/ContrastInfo.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {drag} from '#testing/drag.ts';
import {setUpPage} from '#testing/page.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {SwatchPopoverHelper} from '#ui/legacy/components/inline_editor/SwatchPopoverHelper.ts';
import {mostUsedColors} from './PaletteGenerator.ts';
import {Spectrum} from './Spectrum.ts';

function open(color: string, info?: ContrastInfo, settings: Record<string, unknown> = {}) {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  for (const [name, value] of Object.entries(settings)) {
    Settings.instance().createSetting(name, value).set(value);
  }
  // The picker's constructor asks for the eye dropper's shortcut and loads the palettes, so
  // registry and settings must be in place before it runs.
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance()});
  const spectrum = new Spectrum(info);
  const changes: string[] = [];
  spectrum.addEventListener('ColorChanged', ({data}) => changes.push(data));
  // A colour set by the owner is not announced, so the list of changes starts empty although the
  // listener is already attached.
  spectrum.setColor(Color.parse(color)!);
  const helper = new SwatchPopoverHelper();
  const anchor = document.body.createChild('span');
  helper.show(spectrum, anchor, () => anchor.remove());
  onTestFinished(() => helper.hide());
  const all = (selector: string) => [...spectrum.contentElement.querySelectorAll<HTMLInputElement>(selector)];
  // The place is given as fractions of the element: 0.5 on the alpha slider is its middle and
  // yields an alpha of 0.5.
  const press = (selector: string, x: number, y = 0.5): void => {
    const {left, top, width, height} = all(selector)[0].getBoundingClientRect();
    drag(all(selector)[0], [[left + x * width, top + y * height]]);
  };
  return {changes, all, press, helper};
}

test.each([
  ['red', '#ff000080'],
  ['rgb(255, 0, 0)', 'rgb(255 0 0 / 50%)'],
  ['hsl(0 100% 50%)', 'hsl(0deg 100% 50% / 50%)'],
  ['color(display-p3 1 0 0)', 'color(display-p3 1 0 0 / 0.5)'],
])('%s keeps its notation when its alpha is dragged', (color, expected) => {
  const {changes, press} = open(color);
  press('.spectrum-alpha', 0.5);
  expect(changes).toEqual([expected]);
});

test('changes after a paste or a palette colour are announced as they are', async () => {
  const custom = {title: 'Custom', colors: ['rgb(0, 0, 9)'], mutable: true};
  const {changes, all, helper} = open('rgb(1 2 3)', undefined, {
    'custom-color-palette': custom,
    'selected-color-palette': 'Custom',
  });
  const [red] = all('.spectrum-text-value');
  const clipboardData = new DataTransfer();
  clipboardData.setData('text', 'lime');
  red.dispatchEvent(new ClipboardEvent('paste', {clipboardData}));
  // The paste named no format, so the fields still show RGB. Lime puts 0 in the red field, and one
  // step up makes it 1.
  await userEvent.type(red, '{ArrowUp}');
  expect(changes).toEqual(['lime', 'rgb(1 255 0)']);
  // The commas show that the palette's own text is announced, as the picker itself writes RGB with
  // spaces.
  await userEvent.click(all('.spectrum-palette-color')[0]);
  expect(changes.at(-1)).toBe('rgb(0, 0, 9)');
  await userEvent.click(all('.spectrum-display-switcher')[0]);
  await page.getByRole('menuitem', {name: '#000009'}).click();
  expect(changes.at(-1)).toBe('#000009');
  expect(helper.isShowing()).toBe(true);
});

test('the custom palette is added to, reordered and emptied into the bin', async () => {
  const custom = {title: 'Custom', colors: ['red', 'lime'], mutable: true};
  const {all} = open('blue', undefined, {'custom-color-palette': custom, 'selected-color-palette': 'Custom'});
  const stored = () => Settings.instance().createSetting('custom-color-palette', custom).get().colors;
  await userEvent.click(all('.add-color-toolbar')[0]);
  const {left, top} = all('.spectrum-palette')[0].getBoundingClientRect();
  // The grip is 12 pixels inside the first swatch. Dragging to 60 carries red two places along, to
  // the end, and dragging to 215 drops lime on the bin.
  const moveFirst = (x: number) =>
    drag(all('.spectrum-palette-color')[0], [
      [left + 12, top + 12],
      [left + x, top + 12],
    ]);
  moveFirst(60);
  expect(stored()).toEqual(['lime', 'blue', 'red']);
  moveFirst(215);
  expect(stored()).toEqual(['blue', 'red']);
});

test('a failed contrast level offers a colour that passes, and its line is drawn', async () => {
  const info = new ContrastInfo({backgroundColors: ['white'], computedFontSize: '12px', computedFontWeight: '400'});
  const {all} = open('#dd8888', info);
  expect(all('.contrast-fail')).toHaveLength(1);
  await userEvent.click(all('.contrast-top-row .expand')[0]);
  await userEvent.click(all('.contrast-fix-button')[0]);
  // Normal text needs 4.5 to 1 for level AA, so the offered colour lies just above the limit.
  expect(info.contrastRatio()).toBeCloseTo(4.6, 1);
  expect(all('.contrast-details-value.contrast-aa')).toHaveLength(1);
  // Splitting at "L" gives one piece more than there are line segments, so 51 pieces mean 50
  // segments. The check polls because the line may be drawn after the click returns.
  await expect.poll(() => all('.spectrum-contrast-line')[0].getAttribute('d')?.split('L').length).toBe(51);
});

test('page colours leave out selectors, count an alpha, and put greys last', () => {
  // The first two hash words stand before a brace and are ids. The grey comes first among the real
  // colours in the text, yet last in the result, and in lower case.
  expect(mostUsedColors(['#abc:hover, #fed {color: #EEE; fill: #00f8} a {color: #ff000080}'])).toEqual([
    '#ff000080',
    '#00f8',
    '#eee',
  ]);
});
