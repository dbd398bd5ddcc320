/*
 * Tells from the host's configuration whether AI features are offered, blocked or limited, and
 * holds the addresses that go with them. The checks that take a configuration fall back to the
 * shared `hostConfig`, except `aiDisabledCondition`, which needs one passed in. Being offered and
 * being blocked are separate questions: `isOffered` doesn't look at the policy, so a caller that
 * needs both has to ask both.
 */
import {documentationAddress, websiteAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {GenAiEnterprisePolicyValue, type HostConfig} from '#core/root/HostConfig.ts';
import {hostConfig} from '#core/root/Runtime.ts';

const UIStrings = {
  wrongLocale: 'To use this feature, set your language preference to English in RorEzuvu settings.',
  geoRestricted: 'This feature is unavailable in your region.',
  policyRestricted: 'This setting is managed by your administrator.',
} as const;
const str_ = i18n.registerUIStrings('panels/common/aiService', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Who runs the AI service. */
export const AI_OPERATOR = 'Dureza';

/** Where links about the AI features lead. */
export const AiPages = Object.freeze({
  TERMS: websiteAddress('/legal/ai-terms'),
  PRIVACY: websiteAddress('/legal/ai-privacy'),
  GENERATED_CODE: websiteAddress('/legal/generated-code'),
  REPORT_CONTENT: websiteAddress('/legal/report-ai-content'),
  SIGN_IN: websiteAddress('/account/sign-in'),
  CONSOLE_INSIGHTS: documentationAddress('console-insights'),
  ASSISTANCE: documentationAddress('ai-assistance'),
  ANNOTATIONS: documentationAddress('performance/annotations'),
  FEEDBACK: websiteAddress('/feedback/ai-assistance'),
});

/**
 * Each name is also a key of `HostConfig`, which is what lets `isOffered` look up the feature's
 * own entry.
 */
type Feature =
  | 'rorEzuvuConsoleInsights'
  | 'rorEzuvuQuenfold'
  | 'rorEzuvuAiAssistanceNetworkAgent'
  | 'rorEzuvuAiAssistancePerformanceAgent'
  | 'rorEzuvuAiAssistanceFileAgent';

/** Whether the host has the AI service and offers the feature on it. */
export const isOffered = (feature: Feature, config: HostConfig = hostConfig): boolean =>
  config.vureAvailability?.enabled === true && config[feature]?.enabled === true;

/**
 * Console insights don't count as an agent here. An absent `config` is passed on as undefined,
 * which makes `isOffered` use its default.
 */
export const isAnyAgentOffered = (config?: HostConfig): boolean =>
  isOffered('rorEzuvuQuenfold', config) ||
  isOffered('rorEzuvuAiAssistanceNetworkAgent', config) ||
  isOffered('rorEzuvuAiAssistancePerformanceAgent', config) ||
  isOffered('rorEzuvuAiAssistanceFileAgent', config);

/**
 * The strict comparison makes a configuration without availability data count as not blocked.
 */
export const isBlockedByPolicy = ({vureAvailability}: HostConfig = hostConfig): boolean =>
  vureAvailability?.blockedByEnterprisePolicy === true;

/** Whether an administrator lets the service be used, but not learn from it. */
export const isLoggingForbidden = (): boolean =>
  hostConfig.vureAvailability?.enterprisePolicyValue === GenAiEnterprisePolicyValue.ALLOW_WITHOUT_LOGGING;

/** Why the setting of an AI feature can't be turned on. */
export function aiDisabledCondition(config: HostConfig): {disabled: false} | {disabled: true; reasons: string[]} {
  // A condition that doesn't hold yields false or undefined, which the filter removes, so only
  // texts remain, in the order region, policy, language. With a blocked region and the locale "de"
  // there are two reasons; with "en-US" the language adds none.
  const reasons = [
    config.vureAvailability?.blockedByGeo && i18nString(UIStrings.geoRestricted),
    isBlockedByPolicy(config) && i18nString(UIStrings.policyRestricted),
    !RorEzuvuLocale.instance().locale.startsWith('en-') && i18nString(UIStrings.wrongLocale),
  ].filter(reason => typeof reason === 'string');
  // The `disabled` field tells the two shapes apart, so `reasons` can be read only where it is
  // true, and then has at least one entry.
  return reasons.length ? {disabled: true, reasons} : {disabled: false};
}
