/*
 * Declares the assistant's drawer view, its on/off setting and its "Ask AI" actions to the
 * registries. `register` always makes every registration; the `condition` callbacks, given the
 * host config, decide what is available. The panel and the action delegate are imported inside
 * loader callbacks, so registering does not pull in their code.
 */
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {aiDisabledCondition, isAnyAgentOffered, isBlockedByPolicy} from '#panels/common/aiService.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {ASSISTANCE_ACTIONS, TYPE_CONDITIONS} from './assistanceActions.ts';

const UIStrings = {
  aiAssistance: 'AI assistance',
  showAiAssistance: 'Show AI assistance',
  enableAiAssistance: 'Enable AI assistance',
  askAi: 'Ask AI',
} as const;
const str_ = i18n.registerUIStrings('panels/ai_assistance/ai_assistance-meta', UIStrings);
/**
 * Yields a function instead of a text, so the string is looked up when a title is needed and not
 * while this module loads.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Registers the assistant and the actions that open it, but only if the host offers the AI service. */
export function register(): void {
  registerViewExtension({
    location: 'drawer-view',
    id: 'quenfold',
    title: i18nLazyString(UIStrings.aiAssistance),
    commandPrompt: i18nLazyString(UIStrings.showAiAssistance),
    order: 10,
    persistence: 'closeable',
    isPreviewFeature: true,
    hasToolbar: false,
    // One offered agent is enough for the panel, as it serves all conversation types. A policy
    // block overrides any offer.
    condition: config => isAnyAgentOffered(config) && !isBlockedByPolicy(config),
    loadView: async () => await (await import('./AiAssistancePanel.ts')).AiAssistancePanel.instance(),
  });
  registerSettingExtension({
    category: 'AI',
    settingName: 'ai-assistance-enabled',
    settingType: 'boolean',
    title: i18nLazyString(UIStrings.enableAiAssistance),
    defaultValue: false,
    reloadRequired: false,
    condition: isAnyAgentOffered,
    disabledCondition: aiDisabledCondition,
  });
  // Adding an entry to `ASSISTANCE_ACTIONS` is enough to register its action; the type picks the
  // condition.
  for (const [actionId, {type}] of Object.entries(ASSISTANCE_ACTIONS)) {
    registerActionExtension({
      actionId,
      category: 'GLOBAL',
      title: i18nLazyString(UIStrings.askAi),
      contextTypes: () => [],
      // The config may be undefined, and the type conditions need one, so that test comes first.
      // For `morvish.sources-panel-context` the type is `morvish-file`, so the action depends on
      // the file agent alone and can be absent while others are present.
      condition: config => config !== undefined && TYPE_CONDITIONS[type](config) && !isBlockedByPolicy(config),
      loadActionDelegate: async () => new (await import('./ActionDelegate.ts')).ActionDelegate(),
    });
  }
}
