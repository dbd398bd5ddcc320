/*
 * Parses each block of structured data as JSON and reports the parser's message for those that
 * fail. What the data says isn't judged. A page without any block gets null.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Structured data can be read',
  failed: "Structured data can't be read",
  description: 'Search engines show details such as prices and ratings from it.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/structuredData', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const structuredData = defineCheck('structured-data', UIStrings, i18nString, ({page}) =>
  page.structuredData.length
    ? page.structuredData.flatMap(({node, text}) => {
        try {
          JSON.parse(text);
          // flatMap() drops the empty array, so a readable block leaves no finding.
          return [];
        } catch (error) {
          return {node, text: (error as Error).message};
        }
      })
    : null,
);
