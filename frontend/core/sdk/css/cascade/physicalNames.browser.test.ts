/*
 * Compares `physicalNames` with the browser's own mapping. An element gets values that differ
 * between sides or axes. Then each name in its computed style that the function changes must have
 * the same value as the name it is changed to.
 */
import {expect, test} from 'vitest';
import {physicalNames} from './physicalNames.ts';

/**
 * Four different lengths, so that a mix-up of two sides shows.
 */
const SIDES = ['margin', 'padding', 'scroll-margin', 'scroll-padding', 'inset'].map(name => `${name}: 1px 2px 3px 4px`);

test.each([
  ['horizontal-tb', 'ltr'],
  ['horizontal-tb', 'rtl'],
  ['vertical-rl', 'ltr'],
  ['vertical-lr', 'rtl'],
  ['sideways-rl', 'rtl'],
  ['sideways-lr', 'ltr'],
])('in %s %s, each logical property has the value of its physical one', (writingMode, direction) => {
  const element = document.body.appendChild(document.createElement('div'));
  element.style.cssText = `${SIDES.join(';')}; border: solid; border-width: 1px 2px 3px 4px; border-radius: 1px 2px 3px 4px;
    border-color: red green blue tan; border-style: solid dashed dotted double; width: 50px; height: 60px; min-width: 5px;
    min-height: 6px; max-width: 70px; max-height: 80px; overflow: scroll hidden; overscroll-behavior: none contain;
    contain-intrinsic-size: 7px 8px; position: absolute; writing-mode: ${writingMode}; direction: ${direction}`;
  const computed = getComputedStyle(element);
  const toPhysical = physicalNames(writingMode, direction);
  const logical = [...computed].filter(name => toPhysical(name) !== name);
  // Without this, a function that returned names unchanged would pass, as two empty lists are
  // equal.
  expect(logical.length).toBeGreaterThan(40);
  const valuesOf = (names: string[]) => names.map(name => computed.getPropertyValue(name));
  expect(valuesOf(logical)).toEqual(valuesOf(logical.map(toPhysical)));
});
