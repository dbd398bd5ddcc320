/*
 * Turns the message list of a chat into lit templates, questions and answers alike, followed by
 * the patch widget once loading is over. An answer is built from its steps, then its markdown
 * text, an error if there is one, and a row of actions. Being last matters all the way down: the
 * last message can grow and offer suggestions, and its last step can show a spinner or ask for
 * permission. User decisions leave through callbacks in the props, the message steps or the
 * arguments.
 */
import {decode} from '#core/common/resources/Base64.ts';
import type {AgentErrorKind, ImageInput} from '#models/ai_assistance/AgentResponse.ts';
import {NOT_FOUND_IMAGE_DATA} from '#models/ai_assistance/AiHistoryStorage.ts';
import {openDataInNewTab} from '#panels/common/openDataInNewTab.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/components/markdown_view/CodeBlock.ts';
import '#ui/components/spinners/Spinner.ts';
import {widgetConfig} from '#ui/legacy/widget/Widget.ts';
import {Directives, html, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ChatStep, ModelChatMessage, UserChatMessage} from '../ChatMessage.ts';
import {PatchWidget} from '../PatchWidget.ts';
import type {ChatViewProps} from './ChatViewProps.ts';
import {renderMarkdown} from './renderMarkdown.ts';
import {UserActionRow} from './UserActionRow.ts';

const FAILURE =
  'Something unforeseen happened and I can no longer continue. Try your request again and see if that resolves the issue. If this keeps happening, update Vavezo to the latest version.';
/**
 * The Record type demands an entry for each error kind, so a new kind does not compile until it
 * has a text here. The class name also serves as the logging section in renderError.
 */
const ERRORS: Record<AgentErrorKind, {className: string; text: string}> = {
  unknown: {className: 'error', text: FAILURE},
  block: {className: 'error', text: FAILURE},
  'max-steps': {
    className: 'error',
    text: 'Seems like I am stuck with the investigation. It would be better if you start over.',
  },
  abort: {className: 'aborted', text: 'You stopped this response'},
};

type Content = TemplateResult | typeof nothing;

export function renderMessages(props: ChatViewProps, useSuggestion: (suggestion: string) => void): TemplateResult {
  // The list object itself is the key of the whole view. Messages of a running chat have to be
  // added to the same array, since a new array makes lit discard the DOM and the widgets in it.
  const {messages, isLoading, changeSummary = '', changeManager} = props;
  const content = html`${messages.map((message, index) =>
    message.entity === 'user'
      ? renderQuestion(message, props)
      : renderAnswer(message, index === messages.length - 1, props, useSuggestion),
  )}
  ${
    isLoading
      ? nothing
      : html`<rorezuvu-widget .widgetConfig=${widgetConfig(PatchWidget, {changeSummary, changeManager})}></rorezuvu-widget>`
  }`;
  // The widgets have a state of their own, such as a rating, which must not show in another chat. Each has its own list.
  return html`${Directives.keyed(messages, content)}`;
}

function renderQuestion({text, imageInput}: UserChatMessage, {userInfo}: ChatViewProps): TemplateResult {
  // Both account fields may be empty: the picture then falls back to an icon and the name to
  // "You".
  const {accountImage, accountFullName} = userInfo;
  return html`<section class="chat-message query" jslog=${VisualLogging.section('question')}>
    <div class="message-info">
      ${
        accountImage
          ? html`<img src=${`data:image/png;base64,${accountImage}`} alt="Account avatar">`
          : html`<rorezuvu-icon name="profile"></rorezuvu-icon>`
      }
      <h2>${accountFullName || 'You'}</h2>
    </div>
    ${imageInput ? renderImage(imageInput) : nothing}
    <div class="message-content">${renderMarkdown(text)}</div>
  </section>`;
}

function renderImage({inlineData: {data}}: ImageInput): TemplateResult {
  // Stored chats can hold this marker in place of image data. It has to be caught before the data
  // is put into an image URL or decoded.
  if (data === NOT_FOUND_IMAGE_DATA) {
    return html`<div class="unavailable-image" title="Image unavailable">
      <rorezuvu-icon name="file-image"></rorezuvu-icon>
    </div>`;
  }
  // The image is shown straight from its base64 text; decoding waits until the click, so rendering
  // a long chat does not pay for it.
  return html`<button class="image-link" role="link" title="Open image in a new tab"
    @click=${() => openDataInNewTab(decode(data), 'image/jpeg')}>
    <img src=${`data:image/jpeg;base64,${data}`} alt="Image input sent to the model">
  </button>`;
}

function renderAnswer(
  message: ModelChatMessage,
  isLast: boolean,
  props: ChatViewProps,
  onSuggestionClick: (suggestion: string) => void,
): TemplateResult {
  const {isLoading, isReadOnly, canShowFeedbackForm, onFeedbackSubmit} = props;
  const {steps, answer, error, rpcId, suggestions} = message;
  // Just the last message of a loading chat is still growing. With four messages, index 3
  // qualifies while older answers keep their action rows. Growing text is animated unless the chat
  // is read-only.
  const isGrowing = isLoading && isLast;
  // The comparison with undefined, rather than a truthiness test, lets an id of 0 count as a valid
  // one. Without an id there is nothing to attach a rating to, so the rate buttons are off.
  const actions = widgetConfig(UserActionRow, {
    showRateButtons: rpcId !== undefined,
    // The row knows nothing of the id, so this closure adds it. The check is repeated because the
    // callback must not report feedback for an answer without one.
    onFeedbackSubmit: (sentiment, comment) => {
      if (rpcId !== undefined) {
        onFeedbackSubmit(rpcId, sentiment, comment);
      }
    },
    suggestions: isLast && !isReadOnly ? suggestions : undefined,
    onSuggestionClick,
    canShowFeedbackForm,
  });
  // Steps are keyed by index, so a step keeps its DOM as later ones are appended. A step counts as
  // last only in the last message: of three steps there, index 2 does, while in an older message
  // none does.
  return html`<section class="chat-message answer" jslog=${VisualLogging.section('answer')}>
    <div class="message-info">
      <rorezuvu-icon name="smart-assistant"></rorezuvu-icon>
      <h2>AI</h2>
    </div>
    ${Directives.repeat(
      steps,
      (_step, index) => index,
      (step, index) => renderStep(step, isLast && index === steps.length - 1),
    )}
    ${answer ? html`<div class="message-content">${renderMarkdown(answer, isGrowing && !isReadOnly)}</div>` : nothing}
    ${error ? renderError(error) : nothing}
    ${isGrowing ? nothing : html`<rorezuvu-widget class="actions" .widgetConfig=${actions}></rorezuvu-widget>`}
  </section>`;
}

function renderError(error: AgentErrorKind): TemplateResult {
  // The fallback covers values outside the type at run time, for instance a kind that this table
  // does not know.
  const {className, text} = ERRORS[error] ?? ERRORS.unknown;
  return html`<p class=${className} jslog=${VisualLogging.section(className)}>${text}</p>`;
}

// ---- Steps

function renderStep(step: ChatStep, isLast: boolean): TemplateResult {
  const {title, thought, code, output, contextDetails, sideEffect, canceled} = step;
  // A step that has a title but no thought, code or context details is marked empty, as its body
  // has little to unfold.
  const classes = {
    step: true,
    empty: !thought && !code && !contextDetails,
    paused: Boolean(sideEffect),
    canceled: Boolean(canceled),
  };
  // A pending side effect opens the step so that the question is seen. Lit writes the property
  // only when the bound value changes, so a step the user unfolded stays open while the value
  // remains false, and closes when it goes from true to false.
  return html`<details class=${Directives.classMap(classes)} jslog=${VisualLogging.section('step')}
    .open=${Boolean(sideEffect)}>
    <summary>
      ${renderIndicator(step, isLast)}
      <span class="title">${sideEffect ? html`<span class="paused">Paused: </span>` : nothing}${title || 'Investigating…'}</span>
      <rorezuvu-icon class="arrow" name="chevron-down"></rorezuvu-icon>
    </summary>
    <div class="step-details">
      ${thought ? html`<div class="thought">${renderMarkdown(thought)}</div>` : nothing}
      ${code || output ? renderCode(step) : nothing}
      ${isLast && sideEffect ? renderConfirmation(sideEffect.onAnswer) : nothing}
      ${contextDetails?.map(
        detail => html`<rorezuvu-code-block .code=${detail.text} .codeLang=${detail.codeLang ?? ''}
          .header=${detail.title} .displayNotice=${false}></rorezuvu-code-block>`,
      )}
    </div>
  </details>`;
}

function renderIndicator({isLoading, sideEffect, canceled}: ChatStep, isLast: boolean): TemplateResult {
  // The checks run from most to least urgent. A last step that is loading but waits for permission
  // gets the pause icon, not the spinner. Any step that is no longer last falls through to the
  // cross or the checkmark, whatever its loading flag says.
  if (isLoading && isLast && !sideEffect) {
    return html`<rorezuvu-spinner></rorezuvu-spinner>`;
  }
  if (isLast && sideEffect) {
    return html`<rorezuvu-icon class="indicator" name="pause-circle"></rorezuvu-icon>`;
  }
  const [name, label] = canceled ? ['cross', 'Canceled'] : ['checkmark', 'Completed'];
  return html`<rorezuvu-icon class="indicator" name=${name} role="button" aria-label=${label}></rorezuvu-icon>`;
}

function renderCode({code, output, canceled}: ChatStep): TemplateResult {
  // The notice appears once per step: below the code while there is no output, otherwise below the
  // output. Code with output therefore gets false and the output block true. A canceled step keeps
  // the heading "Code to execute" even if it has output.
  return html`${
    code
      ? html`<rorezuvu-code-block .code=${code.trim()} .codeLang=${'js'} .displayNotice=${!output}
          .header=${output && !canceled ? 'Code executed' : 'Code to execute'}></rorezuvu-code-block>`
      : nothing
  }
  ${
    output
      ? html`<rorezuvu-code-block .code=${output} .codeLang=${'js'} .displayNotice=${true} .header=${'Data returned'}
          .showCopyButton=${false}></rorezuvu-code-block>`
      : nothing
  }`;
}

function renderConfirmation(onAnswer: (isAllowed: boolean) => void): Content {
  // Both buttons answer through the same callback, false to decline and true to run. Nothing is
  // hidden here after a click; the question goes away when the step is rendered without its side
  // effect or is no longer last.
  return html`<div class="side-effect-confirmation" jslog=${VisualLogging.section('side-effect-confirmation')}>
    <p>This code may modify page content. Continue?</p>
    <div class="side-effect-buttons">
      <rorezuvu-button .data=${{variant: 'outlined', jslogContext: 'decline-execute-code'}}
        @click=${() => onAnswer(false)}>Cancel</rorezuvu-button>
      <rorezuvu-button .data=${{variant: 'primary', iconName: 'play', jslogContext: 'accept-execute-code'}}
        @click=${() => onAnswer(true)}>Continue</rorezuvu-button>
    </div>
  </div>`;
}
