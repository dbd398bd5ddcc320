/*
 * Builds the lit templates for the bottom of the chat: a bar for past conversations, or a form
 * with a context chip, an image preview, a text area and buttons. Both exported functions give
 * nothing until a conversation type is set. No state is kept here: each template is derived from
 * the props, and user actions go back through the callbacks in them, apart from sending, which
 * goes through the separate submit argument.
 */
import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';
import {ConversationType} from '#models/ai_assistance/AgentResponse.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/spinners/Spinner.ts';
import {Directives, html, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ChatViewProps} from './ChatViewProps.ts';

const MAX_QUESTION_LENGTH = 10000;

type Content = TemplateResult | typeof nothing;

export function renderReadOnlyBar({conversationType, onNewConversation}: ChatViewProps): Content {
  // Without a conversation type there is no chat to call past, so the bar stays away even if the
  // caller asks for it.
  if (!conversationType) {
    return nothing;
  }
  return html`<div class="chat-readonly-container" jslog=${VisualLogging.section('read-only')}>
    <span>You're viewing a past conversation.</span>
    <rorezuvu-button class="chat-inline-button" @click=${onNewConversation}
      .data=${{variant: 'text', title: 'Start new chat', jslogContext: 'start-new-chat'}}>Start new chat</rorezuvu-button>
  </div>`;
}

/** Enter sends the question, Shift+Enter inserts a line break. */
export function renderInputForm(props: ChatViewProps, submit: () => void): Content {
  if (!props.conversationType) {
    return nothing;
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    // While an input method is composing, Enter confirms the candidate word, so isComposing keeps
    // a half-typed question from being sent. preventDefault stops the text area from also adding a
    // line break.
    if (event.key === 'Enter' && !event.shiftKey && !event.isComposing) {
      event.preventDefault();
      submit();
    }
  };
  const onSubmit = (event: Event): void => {
    // The Send button is of type submit and has no click handler, so its clicks arrive here.
    // Without preventDefault the browser would submit the form itself and navigate away.
    event.preventDefault();
    submit();
  };
  const {blockedByCrossOrigin, multimodalInputEnabled, isTextInputDisabled} = props;
  // At most one of the two layout classes applies, because screenshot-button requires that the
  // chat is not blocked. With multimodal input on and the chat blocked, just two-big-buttons is
  // set.
  const classes = {
    'chat-input': true,
    'two-big-buttons': blockedByCrossOrigin,
    'screenshot-button': multimodalInputEnabled && !blockedByCrossOrigin,
  };
  return html`<form class="input-form" @submit=${onSubmit}>
    ${props.state === 'consent-view' ? nothing : renderContext(props)}
    <div class=${`chat-input-container${isTextInputDisabled ? ' disabled' : ''}`}>
      ${renderImageInput(props)}
      <textarea class=${Directives.classMap(classes)} .disabled=${isTextInputDisabled} wrap="hard"
        maxlength=${MAX_QUESTION_LENGTH} placeholder=${props.inputPlaceholder}
        jslog=${VisualLogging.textField('query').track({keydown: 'Enter'})} @keydown=${onKeyDown}
        @input=${(event: Event) => props.onTextInputChange((event.target as HTMLTextAreaElement).value)}></textarea>
      <div class="chat-input-buttons">${renderScreenshotButton(props)}${renderMainButton(props)}</div>
    </div>
  </form>`;
}

function renderContext(props: ChatViewProps): Content {
  const {conversationType, selectedContext, inspectElementToggled, onContextClick} = props;
  const isStyling = conversationType === ConversationType.STYLING;
  // A styling chat keeps its header without a selection, since that is where the element picker
  // and the text "No element selected" appear. Other chats have nothing to show there.
  if (!selectedContext && !isStyling) {
    return nothing;
  }
  // The pressed look comes from inspectElementToggled, so it follows the props after a click has
  // been reported. When that value is undefined the picker is left out, which is different from
  // false, an untoggled picker.
  const picker = {
    variant: 'icon_toggle',
    size: 'REGULAR',
    iconName: 'select-element',
    toggledIconName: 'select-element',
    toggleType: 'primary-toggle',
    toggleOnClick: false,
    toggled: inspectElementToggled,
    title: 'Select an element',
    jslogContext: 'select-element',
  };
  const classes = {'resource-link': true, 'not-selected': !selectedContext, 'allow-overflow': isStyling};
  const onKeyDown = (event: KeyboardEvent): void => {
    // A div with the button role gets no keyboard activation from the browser, so Enter and Space
    // are mapped to the click callback here. preventDefault keeps Space from scrolling.
    if (isEnterOrSpaceKey(event)) {
      event.preventDefault();
      onContextClick();
    }
  };
  // In a styling chat, tabindex -1 takes the chip out of the Tab order; in other chats 0 makes it
  // reachable. The guard builds icon and title again only when selectedContext is another object,
  // so a title that changes within the same object does not show up.
  return html`<div class="input-header">
    ${
      isStyling && inspectElementToggled !== undefined
        ? html`<rorezuvu-button .data=${picker} @click=${props.onInspectElementClick}></rorezuvu-button>`
        : nothing
    }
    <div role="button" class=${Directives.classMap(classes)} tabindex=${isStyling ? -1 : 0} @click=${onContextClick}
      @keydown=${onKeyDown}>
      ${
        selectedContext
          ? Directives.guard(
              [selectedContext],
              () => html`${selectedContext.getIcon()}<span class="title">${selectedContext.getTitle()}</span>`,
            )
          : 'No element selected'
      }
    </div>
  </div>`;
}

function renderImageInput({multimodalInputEnabled, imageInput, onRemoveImageInput}: ChatViewProps): Content {
  if (!multimodalInputEnabled || !imageInput) {
    return nothing;
  }
  const label = 'Remove image input';
  const removeButton = {variant: 'icon', size: 'MICRO', iconName: 'cross', title: label};
  // The remove button is present during loading too, so a pending screenshot can be dropped before
  // its data arrives.
  return html`<div class="image-input-container">
    <rorezuvu-button aria-label=${label} .data=${removeButton} @click=${onRemoveImageInput}></rorezuvu-button>
    ${
      imageInput.isLoading
        ? html`<div class="loading"><rorezuvu-spinner></rorezuvu-spinner></div>`
        : html`<img src=${`data:image/jpeg;base64,${imageInput.data}`} alt="Screenshot input">`
    }
  </div>`;
}

function renderScreenshotButton(props: ChatViewProps): Content {
  if (!props.multimodalInputEnabled || props.blockedByCrossOrigin) {
    return nothing;
  }
  const title = 'Take screenshot';
  // Without an image the optional chain gives undefined, which leaves the button enabled. A
  // screenshot that is still loading blocks a second one.
  const disabled = props.isTextInputDisabled || props.imageInput?.isLoading;
  const data = {
    variant: 'icon',
    size: 'REGULAR',
    iconName: 'photo-camera',
    title,
    jslogContext: 'take-screenshot',
    disabled,
  };
  return html`<rorezuvu-button aria-label=${title} .data=${data} @click=${props.onTakeScreenshot}></rorezuvu-button>`;
}

function renderMainButton(props: ChatViewProps): TemplateResult {
  const icon = {variant: 'icon', size: 'REGULAR'};
  // The order decides which button wins. A running answer comes first, so a chat that is both
  // loading and blocked shows Cancel, and offers the new chat once loading ends.
  if (props.isLoading) {
    const data = {...icon, iconName: 'record-stop', title: 'Cancel', jslogContext: 'stop'};
    return html`<rorezuvu-button aria-label="Cancel" .data=${data} @click=${props.onCancelClick}></rorezuvu-button>`;
  }
  if (props.blockedByCrossOrigin) {
    const title = 'Start new chat';
    const data = {variant: 'primary', title, jslogContext: 'start-new-chat'};
    return html`<rorezuvu-button .data=${data} @click=${props.onNewConversation}>${title}</rorezuvu-button>`;
  }
  // An image that is still loading holds Send back, because its data is not there yet. Text is
  // needed even when an image is attached.
  const disabled = props.isTextInputDisabled || props.isTextInputEmpty || props.imageInput?.isLoading;
  const data = {...icon, type: 'submit', iconName: 'send', title: 'Send', jslogContext: 'send', disabled};
  return html`<rorezuvu-button aria-label="Send" .data=${data}></rorezuvu-button>`;
}
