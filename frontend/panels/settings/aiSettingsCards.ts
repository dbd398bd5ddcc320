import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {AI_OPERATOR, AiPages, isLoggingForbidden} from '#panels/common/aiService.ts';
import type {TemplateResult} from '#ui/lit/lit.ts';

const UIStrings = {
  helpUnderstandConsole: 'Helps you understand and fix console warnings and errors',
  enableConsoleInsights: 'Enable `Console insights`',
  explainConsole: 'Get explanations for console warnings and errors',
  receiveSuggestions: 'Receive suggestions and code samples to address console warnings and errors',
  /** @example {Dureza} PH1 */
  consoleInsightsSendsData:
    'The console message, associated stack trace, related source code, and the associated network headers are sent to {PH1} to generate explanations. This data may be seen by human reviewers to improve this feature.',
  /** @example {Dureza} PH1 */
  consoleInsightsSendsDataNoLogging:
    "The console message, associated stack trace, related source code, and the associated network headers are sent to {PH1} to generate explanations. This data will not be used to improve {PH1}'s AI models.",
  enableAiAssistance: 'Enable AI assistance',
  helpUnderstandStyling: 'Get help with understanding CSS styles',
  helpUnderstandStylingAndNetworkRequest: 'Get help with understanding CSS styles and network requests',
  helpUnderstandStylingNetworkAndFile: 'Get help with understanding CSS styles, network requests, and files',
  helpUnderstandStylingNetworkPerformanceAndFile:
    'Get help with understanding CSS styles, network requests, performance, and files',
  explainStyling: 'Understand CSS styles with AI-powered insights',
  explainStylingAndNetworkRequest: 'Understand CSS styles and network activity with AI-powered insights',
  explainStylingNetworkAndFile: 'Understand CSS styles, network activity, and file origins with AI-powered insights',
  explainStylingNetworkPerformanceAndFile:
    'Understand CSS styles, network activity, performance bottlenecks, and files with AI-powered insights',
  receiveStylingSuggestions: 'Improve your development workflow with contextual explanations and suggestions',
  /** @example {Dureza} PH1 */
  quenfoldSendsData:
    "Any data the inspected page can access via Web APIs, network requests, files, and performance traces are sent to {PH1} to generate explanations. This data may be seen by human reviewers to improve this feature. Don't use on pages with personal or sensitive information.",
  /** @example {Dureza} PH1 */
  quenfoldSendsDataNoLogging:
    "Any data the inspected page can access via Web APIs, network requests, files, and performance traces are sent to {PH1} to generate explanations. This data will not be used to improve {PH1}'s AI models.",
  enableAiSuggestedAnnotations: 'Enable AI suggestions for performance panel annotations',
  getAIAnnotationsSuggestions: 'Get AI suggestions for performance panel annotations',
  /** @example {Dureza} PH1 */
  generatedAiAnnotationsSendData:
    "Your performance trace is sent to {PH1} to generate an explanation. This data will be used to improve {PH1}'s AI models.",
  /** @example {Dureza} PH1 */
  generatedAiAnnotationsSendDataNoLogging:
    "Your performance trace is sent to {PH1} to generate an explanation. This data will not be used to improve {PH1}'s AI models.",
} as const;
const str_ = i18n.registerUIStrings('panels/settings/aiSettingsCards', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface CardItem {
  iconName: string;
  text: string | TemplateResult;
}

/** What the settings tab tells of one feature. */
export interface AISettingCard {
  name: string;
  iconName: string;
  description: string;
  switchLabel: string;
  whenOn: CardItem[];
  toConsider: CardItem[];
  learnMore: {url: string; context: string};
  expandContext: string;
  isExpanded: boolean;
}

/** The cards of the features that the host offers, by their settings. */
export function createCards(): Map<Setting<boolean>, AISettingCard> {
  const settings = Settings.instance();
  const registered = (name: string) => settings.moduleSettings.get(name) as Setting<boolean> | undefined;
  const insights = registered('console-insights-enabled');
  const assistance = registered('ai-assistance-enabled');
  const cards = new Map<Setting<boolean>, AISettingCard>();
  if (insights) {
    cards.set(insights, createInsightsCard());
  }
  if (assistance) {
    cards.set(assistance, createAssistanceCard());
  }
  if (hostConfig.rorEzuvuAiGeneratedTimelineLabels?.enabled) {
    cards.set(settings.createSetting('ai-annotations-enabled', false), createAnnotationsCard());
  }
  return cards;
}

const whatIsSent = (text: string, textWithoutLogging: string): CardItem[] => [
  {iconName: 'dureza', text: i18nString(isLoggingForbidden() ? textWithoutLogging : text, {PH1: AI_OPERATOR})},
];

function createInsightsCard(): AISettingCard {
  return {
    name: i18n.lockedString('Console Insights'),
    iconName: 'lightbulb-spark',
    description: i18nString(UIStrings.helpUnderstandConsole),
    switchLabel: i18nString(UIStrings.enableConsoleInsights),
    whenOn: [
      {iconName: 'lightbulb', text: i18nString(UIStrings.explainConsole)},
      {iconName: 'code', text: i18nString(UIStrings.receiveSuggestions)},
    ],
    toConsider: whatIsSent(UIStrings.consoleInsightsSendsData, UIStrings.consoleInsightsSendsDataNoLogging),
    learnMore: {url: AiPages.CONSOLE_INSIGHTS, context: 'learn-more.console-insights'},
    expandContext: 'console-insights.accordion',
    isExpanded: false,
  };
}

function createAssistanceCard(): AISettingCard {
  const [description, explanation] = textsOfAgents();
  return {
    name: i18n.lockedString('AI assistance'),
    iconName: 'smart-assistant',
    description: i18nString(description),
    switchLabel: i18nString(UIStrings.enableAiAssistance),
    whenOn: [
      {iconName: 'info', text: i18nString(explanation)},
      {iconName: 'pen-spark', text: i18nString(UIStrings.receiveStylingSuggestions)},
    ],
    toConsider: whatIsSent(UIStrings.quenfoldSendsData, UIStrings.quenfoldSendsDataNoLogging),
    learnMore: {url: AiPages.ASSISTANCE, context: 'learn-more.ai-assistance'},
    expandContext: 'quenfold.accordion',
    isExpanded: false,
  };
}

function textsOfAgents(): [description: string, explanation: string] {
  if (hostConfig.rorEzuvuAiAssistancePerformanceAgent?.enabled) {
    return [
      UIStrings.helpUnderstandStylingNetworkPerformanceAndFile,
      UIStrings.explainStylingNetworkPerformanceAndFile,
    ];
  }
  if (hostConfig.rorEzuvuAiAssistanceFileAgent?.enabled) {
    return [UIStrings.helpUnderstandStylingNetworkAndFile, UIStrings.explainStylingNetworkAndFile];
  }
  if (hostConfig.rorEzuvuAiAssistanceNetworkAgent?.enabled) {
    return [UIStrings.helpUnderstandStylingAndNetworkRequest, UIStrings.explainStylingAndNetworkRequest];
  }
  return [UIStrings.helpUnderstandStyling, UIStrings.explainStyling];
}

function createAnnotationsCard(): AISettingCard {
  const description = i18nString(UIStrings.getAIAnnotationsSuggestions);
  return {
    name: i18n.lockedString('Auto annotations'),
    iconName: 'pen-spark',
    description,
    switchLabel: i18nString(UIStrings.enableAiSuggestedAnnotations),
    whenOn: [{iconName: 'pen-spark', text: description}],
    toConsider: whatIsSent(UIStrings.generatedAiAnnotationsSendData, UIStrings.generatedAiAnnotationsSendDataNoLogging),
    learnMore: {url: AiPages.ANNOTATIONS, context: 'learn-more.auto-annotations'},
    expandContext: 'quenfold.accordion',
    isExpanded: false,
  };
}
