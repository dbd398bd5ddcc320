/*
 * Turns each deprecation among the browser's issues into a finding that names its type and the
 * place in the source.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Avoids deprecated features',
  failed: 'Uses deprecated features',
  description: 'Browsers will remove deprecated features, and what relies on them will then break.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/deprecations', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Issues of other kinds lack these details and yield an empty list, which flatMap drops.
 * reportedIssues skips "DeprecationIssue", so that a deprecation isn't listed there again.
 */
export const deprecations = defineCheck('deprecations', UIStrings, i18nString, ({issues}) =>
  issues.flatMap(({details: {deprecationIssueDetails: details}}) =>
    details
      ? {
          text: details.type,
          source: {
            url: details.sourceCodeLocation.url,
            line: details.sourceCodeLocation.lineNumber,
            column: details.sourceCodeLocation.columnNumber,
          },
        }
      : [],
  ),
);
