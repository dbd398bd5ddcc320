/*
 * Checks that lengths and easings survive being parsed and written back as CSS text, in normalized
 * form. An expected undefined means that the parser must refuse the text.
 */
import {expect, test} from 'vitest';
import {AnimationTimingModel} from './AnimationTimingModel.ts';
import {CSSLength} from './CSSLength.ts';
import {CSSLinearEasingModel} from './CSSLinearEasingModel.ts';
import {Presets} from './easingPresets.ts';

test.each([
  ['-2.5em', '-2.5em'],
  ['.5REM', '0.5REM'],
  ['1e1px', '10px'],
  ['-0', '0'],
  ['0e5', '0'],
  ['5', undefined],
  ['5 px', undefined],
  ['5.px', undefined],
  ['5%', undefined],
])('the length %s reads as %s', (text, expected) => {
  expect(CSSLength.parse(text)?.asCSSText()).toBe(expected);
});

// Points without a position are spread evenly, so the second of four lies at 33.33%. A position
// can't go back: the 10% after 20% is raised to 20%.
test.each([
  ['linear', 'linear'],
  ['linear(0, 0.2, 0.4, 1)', 'linear(0 0%, 0.2 33.33%, 0.4 66.67%, 1 100%)'],
  ['linear(0 20%, 10% 1)', 'linear(0 20%, 1 20%)'],
  ['linear(0.5 20% 40%, -1)', 'linear(0.5 20%, 0.5 40%, -1 100%)'],
  ['cubic-bezier(0, 0, 1, 1)', 'cubic-bezier(0, 0, 1, 1)'],
  ['linear(1)', undefined],
  ['linear(0 10% 20% 30%, 1)', undefined],
  ['linear(0, var(--x))', undefined],
  ['cubic-bezier(var(--x), 0, 1, 1)', undefined],
  ['steps(2, 3)', undefined],
])('the easing %s reads as %s', (text, expected) => {
  expect(AnimationTimingModel.parse(text)?.asCSSText()).toBe(expected);
});

test('every easing preset is written back as it is, or the editor would not recognise it', () => {
  for (const {value} of Presets.flat()) {
    expect(AnimationTimingModel.parse(value)?.asCSSText()).toBe(value);
  }
});

// The first call leaves the points 0 and 1. The second must change nothing, since a line needs
// both ends.
test('a linear easing keeps two points', () => {
  const model = CSSLinearEasingModel.parse('linear(0, 0.5, 1)')!;
  model.removePoint(1);
  model.removePoint(1);
  expect(model.asCSSText()).toBe('linear');
});
