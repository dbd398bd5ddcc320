import {expect, test} from 'vitest';
import * as i18n from './i18n.ts';

test('x', () => {
  const h = i18n.registerUIStrings('a/B', {a: 'Use `x` {PH1}', b: 'plain'});
  expect(i18n.getLocalizedString(h, 'Use `x` {PH1}', {PH1: 3})).toBe('Use x 3');
});
