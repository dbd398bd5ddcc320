import {expect, onTestFinished, test, vi} from 'vitest';
import * as i18n from './i18n.ts';

test('elements can replace the placeholders of a text', () => {
  const UIStrings = {link: 'See <{PH1}> and {PH2} for {count, plural, other {more}}'} as const;
  const handle = i18n.registerUIStrings('a/Link', UIStrings);
  const link = document.createElement('a');
  link.textContent = 'the guide';
  const span = i18n.getFormatLocalizedString(handle, UIStrings.link, {PH1: link});
  expect(span.outerHTML).toBe('<span>See &lt;<a>the guide</a>&gt; and  for count</span>');
});

test('the texts come from the folder beside the module', async () => {
  // The development server collects the texts on request. On a busy machine this takes longer than a page would wait.
  vi.useFakeTimers({toFake: ['setTimeout']});
  onTestFinished(() => void vi.useRealTimers());
  await i18n.fetchAndRegisterLocaleData('zh');
  expect(i18n.hasLocaleDataForTest('zh')).toBe(true);
  await expect(i18n.fetchAndRegisterLocaleData('fr')).rejects.toThrow('404');
});
