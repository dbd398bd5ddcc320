import {html, type TemplateResult} from 'lit';
import type * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';

const PLACEHOLDER = 1;

/**
 * A localised message as a template, in which the given values stand for its simple placeholders. A placeholder whose
 * value is absent or empty is left out.
 */
export function i18nTemplate(
  strings: ReturnType<typeof i18n.registerUIStrings>,
  message: string,
  placeholders: Record<string, unknown>,
): TemplateResult {
  const formatter = strings.getLocalizedStringSetFor(RorEzuvuLocale.instance().locale).getMessageFormatterFor(message);
  const parts = formatter.getAst().map(part => {
    if (part.type === PLACEHOLDER) {
      return placeholders[part.value] || '';
    }
    return 'value' in part ? part.value : '';
  });
  return html`${parts}`;
}
