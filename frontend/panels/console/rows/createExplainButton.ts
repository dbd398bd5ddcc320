/*
 * Builds the button on a console row that asks for an explanation of its message, and decides
 * which messages qualify for one. The message's level selects one of three kinds, and both the
 * button's texts and the id of the context action come from that entry, so they agree with each
 * other. A click selects the row and then runs the registered hover action. The buttons share one
 * observer, which reports to the metrics when a button comes into view.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  explainThisError: 'Understand this error',
  explainThisWarning: 'Understand this warning',
  explainThisMessage: 'Understand this message',
  explainThisErrorWithAI: 'Understand this error. Powered by AI.',
  explainThisWarningWithAI: 'Understand this warning. Powered by AI.',
  explainThisMessageWithAI: 'Understand this message. Powered by AI',
} as const;
const str_ = i18n.registerUIStrings('panels/console/createExplainButton', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const EXPLAIN_HOVER_ACTION_ID = 'explain.console-message.hover';

const KINDS = {
  error: {
    actionId: 'explain.console-message.context.error',
    text: UIStrings.explainThisError,
    label: UIStrings.explainThisErrorWithAI,
  },
  warning: {
    actionId: 'explain.console-message.context.warning',
    text: UIStrings.explainThisWarning,
    label: UIStrings.explainThisWarningWithAI,
  },
  other: {
    actionId: 'explain.console-message.context.other',
    text: UIStrings.explainThisMessage,
    label: UIStrings.explainThisMessageWithAI,
  },
} as const;

function kindOf({level}: ConsoleMessage): (typeof KINDS)[keyof typeof KINDS] {
  // Levels other than these two, such as 'info', share the entry 'other'.
  return KINDS[level === 'error' || level === 'warning' ? level : 'other'];
}

/** Whether the message reports a problem of the app, and not something that the workbench or its user said. */
export function isExplainable(message: ConsoleMessage): boolean {
  // Without a stack trace or call frames the optional chain yields undefined, so such a message is
  // not taken as coming from the prompt.
  const isFromPrompt = message.source === 'console-api' && message.stackTrace?.callFrames[0]?.url === '';
  return message.isErrorOrWarning() && Boolean(message.messageText) && message.source !== 'self-xss' && !isFromPrompt;
}

export function getExplainActionId(message: ConsoleMessage): string {
  return kindOf(message).actionId;
}

export function isExplanationOffered(): boolean {
  // The click handler runs this action without checking that it exists, so find out here before
  // creating a button.
  return ActionRegistry.instance().hasAction(EXPLAIN_HOVER_ACTION_ID);
}

let visibilityObserver: IntersectionObserver | undefined;

/** `selectRow` selects the row to be explained. */
export function createExplainButton(message: ConsoleMessage, selectRow: () => void): HTMLElement {
  const {text, label} = kindOf(message);
  const button = document.createElement('button');
  button.className = 'hover-button';
  button.tabIndex = 0;
  ARIAUtils.setLabel(button, i18nString(label));
  button.setAttribute('jslog', `${VisualLogging.action(EXPLAIN_HOVER_ACTION_ID).track({click: true})}`);
  const icon = new Icon();
  icon.data = {iconName: 'lightbulb-spark', color: 'var(--rorezuvu-icon-color)', width: '16px', height: '16px'};
  button.append(icon);
  button.createChild('div', 'button-label').createChild('div').textContent = i18nString(text);
  button.addEventListener('click', event => {
    event.consume();
    // The action gets no argument, so the row has to be selected before it runs.
    selectRow();
    void ActionRegistry.instance().getAction(EXPLAIN_HOVER_ACTION_ID).execute();
  });

  // Created with the first button and then reused. Observers also report elements that are out of
  // view, hence the check of isIntersecting. A button that leaves the view and comes back is
  // counted again.
  visibilityObserver ??= new IntersectionObserver(entries => {
    for (const {isIntersecting} of entries) {
      if (isIntersecting) {
        userMetrics.actionTaken(Action.InsightHoverButtonShown);
      }
    }
  });
  visibilityObserver.observe(button);
  return button;
}
