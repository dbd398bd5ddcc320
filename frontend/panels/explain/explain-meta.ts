/*
 * Registers the setting for console insights and four actions that explain a message, without
 * loading the code that carries them out. The actions share one helper and differ in id, title and
 * context. Conditions receive the host configuration and decide what is available.
 */
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {aiDisabledCondition, isBlockedByPolicy, isOffered} from '#panels/common/aiService.ts';
import {CurrentConsoleRow} from '#panels/console/forward/CurrentConsoleRow.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import type {ContextType} from '#ui/legacy/actions/Context.ts';

const UIStrings = {
  explainThisError: 'Understand this error',
  explainThisWarning: 'Understand this warning',
  explainThisMessage: 'Understand this message',
  enableConsoleInsights: 'Understand console messages with AI',
} as const;
const str_ = i18n.registerUIStrings('panels/explain/explain-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Registers explanations of console messages, but only if the host offers the AI service. */
export function register(): void {
  registerSettingExtension({
    category: 'AI',
    settingName: 'console-insights-enabled',
    settingType: 'boolean',
    title: i18nLazyString(UIStrings.enableConsoleInsights),
    defaultValue: false,
    reloadRequired: false,
    // Looks only at whether the feature is offered. The actions also require that no policy blocks
    // it, so under such a policy they are missing although this condition still holds.
    condition: config => isOffered('rorEzuvuConsoleInsights', config),
    disabledCondition: aiDisabledCondition,
  });
  // The only action with a context type: it applies to the current row of the Console.
  registerAction('hover', UIStrings.explainThisMessage, [CurrentConsoleRow]);
  registerAction('context.error', UIStrings.explainThisError);
  registerAction('context.warning', UIStrings.explainThisWarning);
  registerAction('context.other', UIStrings.explainThisMessage);
}

/** Without context types only the Console offers the action, in the menu of a row. */
function registerAction(name: string, title: string, contextTypes: readonly ContextType[] = []): void {
  // The name completes the id: 'context.error' becomes `explain.console-message.context.error`.
  registerActionExtension({
    actionId: `explain.console-message.${name}`,
    category: 'CONSOLE',
    title: i18nLazyString(title),
    contextTypes: () => contextTypes,
    condition: config => isOffered('rorEzuvuConsoleInsights', config) && !isBlockedByPolicy(config),
    // The import runs when the delegate is first needed, which keeps registration cheap.
    loadActionDelegate: async () => new (await import('./ActionDelegate.ts')).ActionDelegate(),
  });
}
