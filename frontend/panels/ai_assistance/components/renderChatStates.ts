/*
 * Supplies the views that stand in for a conversation: missing consent, unavailability, nothing
 * selected, and a chat without messages, plus the disclaimer below the input. Feature flags in
 * hostConfig decide which panels are offered and which features the consent text names, and they
 * are read at each render. Links open other views through showView, while a suggestion is handed
 * back to the caller. The consent and availability texts go through localization; the headings and
 * cards are written directly in the templates.
 */
import type {AccessPrecondition} from '#core/host/VureClient.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {AI_OPERATOR} from '#panels/common/aiService.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {isViewRegistered} from '#ui/legacy/views/ViewRegistration.ts';
import {html, i18nTemplate, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ChatViewProps} from './ChatViewProps.ts';

/**
 * The {PH1} placeholders are filled at render time, by a plain string in notLoggedIn and by a link
 * element in the turnOn texts. A changed text has to keep its placeholder, or the link is lost.
 */
const UIStrings = {
  /** @example {Dureza} PH1 */
  notLoggedIn: 'This feature is only available when you are signed into Vavezo with your {PH1} account',
  offline: 'Check your internet connection and try again',
  settingsLink: 'AI assistance in Settings',
  /** @example {AI assistance in Settings} PH1 */
  turnOnForStyles: 'Turn on {PH1} to get help with understanding CSS styles',
  /** @example {AI assistance in Settings} PH1 */
  turnOnForStylesAndRequests: 'Turn on {PH1} to get help with styles and network requests',
  /** @example {AI assistance in Settings} PH1 */
  turnOnForStylesRequestsAndFiles: 'Turn on {PH1} to get help with styles, network requests, and files',
  /** @example {AI assistance in Settings} PH1 */
  turnOnForStylesRequestsPerformanceAndFiles:
    'Turn on {PH1} to get help with styles, network requests, performance, and files',
  learnAbout: 'Learn about AI in RorEzuvu',
  notAvailableInIncognitoMode: 'AI assistance is not available in Incognito mode or Guest mode',
} as const;
const str_ = i18n.registerUIStrings('panels/ai_assistance/components/renderChatStates', UIStrings);
/**
 * Binding str_ leaves callers to pass just the text and its placeholder values. str_ remains a
 * separate constant because i18nTemplate needs it as well.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Panels in which the user can select something to chat about. */
const EXPLORE_CARDS = [
  {
    // A function rather than a value, so the flag is read when the view is rendered and not when
    // the module loads. If the config section is missing the result is undefined, and the card is
    // filtered out like a disabled one.
    isOffered: () => hostConfig.rorEzuvuQuenfold?.enabled,
    iconName: 'brush-2',
    heading: 'CSS styles',
    panel: 'Elements',
    purpose: 'to ask about CSS styles',
    viewId: 'elements',
    jslogContext: 'open-elements-panel',
  },
  {
    isOffered: () => hostConfig.rorEzuvuAiAssistanceNetworkAgent?.enabled,
    iconName: 'arrow-up-down',
    heading: 'Network',
    panel: 'Network',
    purpose: "to ask about a request's details",
    viewId: 'network',
    jslogContext: 'open-network-panel',
  },
  {
    isOffered: () => hostConfig.rorEzuvuAiAssistanceFileAgent?.enabled,
    iconName: 'document',
    heading: 'Files',
    panel: 'Sources',
    purpose: "to ask about a file's content",
    viewId: 'sources',
    jslogContext: 'open-sources-panel',
  },
  {
    // The panel field is the visible link text and viewId is what gets opened. Here they differ,
    // Performance against timeline, so one cannot be derived from the other.
    isOffered: () => hostConfig.rorEzuvuAiAssistancePerformanceAgent?.enabled,
    iconName: 'performance',
    heading: 'Performance',
    panel: 'Performance',
    purpose: 'to ask about a trace item',
    viewId: 'timeline',
    jslogContext: 'open-performance-panel',
  },
];

/**
 * The void operator drops whatever the view manager returns, so callers can use this as a click
 * handler and have nothing to wait for.
 */
const showView = (id: string): void => void ViewManager.instance().showView(id);
export const showAiSettings = (): void => showView('vavezo-ai');

/**
 * A template is just a description of DOM, so this one constant can be used in several views and
 * each gets its own icon element.
 */
const assistantIcon = html`<rorezuvu-icon class="assistant-icon" name="smart-assistant"></rorezuvu-icon>`;

/**
 * The content is typed unknown because it is a localized string in some calls and a template with
 * a link inside in another.
 */
const disabledView = (content: unknown): TemplateResult =>
  html`<div class="empty-state-container">${assistantIcon}<div>${content}</div></div>`;

/**
 * Goes from the widest text to the narrowest, and the first enabled flag decides. With the file
 * agent on and the performance agent off, the text names styles, network requests and files.
 * Reordering the checks would let a narrower text hide a wider one. The raw text is returned, with
 * {PH1} still in it, for i18nTemplate to fill.
 */
function textForAgents(): string {
  if (hostConfig.rorEzuvuAiAssistancePerformanceAgent?.enabled) {
    return UIStrings.turnOnForStylesRequestsPerformanceAndFiles;
  }
  if (hostConfig.rorEzuvuAiAssistanceFileAgent?.enabled) {
    return UIStrings.turnOnForStylesRequestsAndFiles;
  }
  return hostConfig.rorEzuvuAiAssistanceNetworkAgent?.enabled
    ? UIStrings.turnOnForStylesAndRequests
    : UIStrings.turnOnForStyles;
}

export function renderMissingConsent(): TemplateResult {
  // Checked first, so that a session off the record gets the plain message and no link to the
  // settings.
  if (hostConfig.isOffTheRecord) {
    return disabledView(i18nString(UIStrings.notAvailableInIncognitoMode));
  }
  const link = html`<button class="link" role="link" @click=${showAiSettings}
    jslog=${VisualLogging.action('open-ai-settings').track({click: true})}>${i18nString(UIStrings.settingsLink)}</button>`;
  // i18nTemplate can place a template at {PH1}, which keeps the button and its click handler alive
  // inside the translated sentence.
  return disabledView(i18nTemplate(str_, textForAgents(), {PH1: link}));
}

/**
 * Every value other than 'no-internet' ends in the sign-in message, so a new precondition with its
 * own cause needs a branch of its own here.
 */
export function renderUnavailability(availability: AccessPrecondition): TemplateResult {
  return disabledView(
    availability === 'no-internet'
      ? i18nString(UIStrings.offline)
      : i18nString(UIStrings.notLoggedIn, {PH1: AI_OPERATOR}),
  );
}

/** The disclaimer below the input: which data is sent, and to whom. */
export function renderDisclaimer(text: string): TemplateResult {
  // The text is inserted as a text node, so markup in it would show up literally.
  return html`<footer class="disclaimer" jslog=${VisualLogging.section('footer')}>
    <p>
      ${text}
      <button class="link" role="link" jslog=${VisualLogging.link('open-ai-settings').track({click: true})}
        @click=${showAiSettings}>${i18nString(UIStrings.learnAbout)}</button>
    </p>
  </footer>`;
}

/** Shown while nothing is selected that a chat could be about. */
export function renderExploreView(): TemplateResult {
  // A card needs both its flag and a registered view, since its link would otherwise lead to a
  // view that is not there. With just the first and last flags on and both views registered, CSS
  // styles and Performance remain, in that order. If no card passes, the heading and hint stay
  // above an empty list.
  const cards = EXPLORE_CARDS.filter(({isOffered, viewId}) => isOffered() && isViewRegistered(viewId)).map(
    ({iconName, heading, panel, purpose, viewId, jslogContext}) => html`<div class="feature-card">
      <rorezuvu-icon name=${iconName}></rorezuvu-icon>
      <div>
        <h3>${heading}</h3>
        <p>Open
          <button class="link" role="link" jslog=${VisualLogging.link(jslogContext).track({click: true})}
            @click=${() => showView(viewId)}>${panel}</button>
          ${purpose}</p>
      </div>
    </div>`,
  );
  return html`<div class="empty-state-container">
    ${assistantIcon}
    <h1>Explore AI assistance</h1>
    <p>To chat about an item, right-click and select <strong>Ask AI</strong></p>
    <div class="feature-cards">${cards}</div>
  </div>`;
}

export function renderEmptyConversation(props: ChatViewProps, use: (suggestion: string) => void): TemplateResult {
  const {emptyStateSuggestions, isTextInputDisabled} = props;
  // A click passes the suggestion text itself to the caller; what happens with it is decided
  // there. The buttons are disabled together with the text input.
  const buttons = emptyStateSuggestions.map(
    suggestion => html`<rorezuvu-button class="suggestion" @click=${() => use(suggestion)}
      .data=${{
        variant: 'outlined',
        size: 'REGULAR',
        title: suggestion,
        jslogContext: 'suggestion',
        disabled: isTextInputDisabled,
      }}>${suggestion}</rorezuvu-button>`,
  );
  // With no suggestions the wrapper is left out too, so no empty box takes up space.
  return html`<div class="empty-state-container">
    ${assistantIcon}
    <h1>How can I help you?</h1>
    ${buttons.length ? html`<div class="suggestions">${buttons}</div>` : nothing}
  </div>`;
}
