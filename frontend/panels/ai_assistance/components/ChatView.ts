/*
 * Renders the chat into a shadow root from one `props` object and passes user input back through
 * its callbacks. Assigning `props` renders at once, and `#renderContent` chooses between consent,
 * unavailability, start page, empty chat and messages. Scrolling works alongside: the scroll
 * handler notes whether the user is at the bottom, and a resize observer on the message list
 * scrolls down as answers grow, if so.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import linkStyles from '#ui/components/helpers/link.css?inline';
import {Directives, html, render, type TemplateResult} from '#ui/lit/lit.ts';
import type {ChatViewProps} from './ChatViewProps.ts';
import styles from './chatView.css?inline';
import {renderInputForm, renderReadOnlyBar} from './renderChatInput.ts';
import {renderMessages} from './renderChatMessages.ts';
import {
  renderDisclaimer,
  renderEmptyConversation,
  renderExploreView,
  renderMissingConsent,
  renderUnavailability,
} from './renderChatStates.ts';

/** Everything below the assistant's toolbar. Its only state is the scroll offset; the rest comes from `props`. */
export class ChatView extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #resizeObserver = new ResizeObserver(() => this.#messagesResized());
  #props?: ChatViewProps;
  #messages?: Element;
  /**
   * Undefined until the first scroll event, in which case `restoreScrollPosition` does nothing.
   */
  #scrollTop?: number;
  /** Scrolls to new content unless the user has scrolled up. */
  #isPinnedToBottom = true;

  set props(props: ChatViewProps) {
    this.#props = props;
    this.#render();
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, linkStyles, styles);
    this.#render();
    // After a move in the document the list is still the same element, so the `ref` callback does
    // not fire again; without this line the observer would stay disconnected.
    if (this.#messages) {
      this.#resizeObserver.observe(this.#messages);
    }
  }

  disconnectedCallback(): void {
    this.#resizeObserver.disconnect();
  }

  get #main(): HTMLElement | null {
    return this.#shadow.querySelector('main');
  }

  get #textInput(): HTMLTextAreaElement | null {
    return this.#shadow.querySelector('.chat-input');
  }

  focusTextInput(): void {
    this.#textInput?.focus();
  }

  restoreScrollPosition(): void {
    if (this.#main && this.#scrollTop !== undefined) {
      this.#main.scrollTop = this.#scrollTop;
    }
  }

  scrollToBottom(): void {
    if (this.#main) {
      this.#main.scrollTop = this.#main.scrollHeight;
    }
  }

  readonly #onScroll = (event: Event): void => {
    const {scrollTop, clientHeight, scrollHeight} = event.target as HTMLElement;
    this.#scrollTop = scrollTop;
    // The extra pixel absorbs fractional offsets: 599.5 + 400 + 1 reaches a height of 1000 and
    // counts as the bottom, while 500 + 400 + 1 does not.
    this.#isPinnedToBottom = scrollTop + clientHeight + 1 >= scrollHeight;
  };

  #messagesResized(): void {
    if (this.#isPinnedToBottom) {
      this.scrollToBottom();
    }
  }

  /**
   * A field rather than an inline function, because `ref` calls a changed callback again on each
   * render, first with undefined, which would pin the view to the bottom each time. Undefined now
   * means the list is gone, so the next one starts pinned.
   */
  readonly #messagesReplaced = (messages?: Element): void => {
    this.#resizeObserver.disconnect();
    this.#messages = messages;
    if (messages) {
      this.#resizeObserver.observe(messages);
    } else {
      this.#isPinnedToBottom = true;
    }
  };

  /** Only fills the input, so that the user can edit the question before sending it. */
  readonly #useSuggestion = (suggestion: string): void => {
    const input = this.#textInput;
    if (input) {
      input.value = suggestion;
      // Setting `value` from code fires no input event, so the owner has to be told.
      this.#props?.onTextInputChange(suggestion);
      input.focus();
      userMetrics.actionTaken(Action.AiAssistanceDynamicSuggestionClicked);
    }
  };

  readonly #submit = (): void => {
    const input = this.#textInput;
    const {imageInput, onTextSubmit} = this.#props!;
    // While a screenshot is being taken the text stays in the input and nothing is sent. Past this
    // check, `imageInput` is either absent or has its data.
    if (!input?.value || imageInput?.isLoading) {
      return;
    }
    const text = input.value;
    // Cleared before the callback, so a render triggered by it already finds an empty input.
    input.value = '';
    onTextSubmit(text, imageInput && {inlineData: {data: imageInput.data, mimeType: 'image/jpeg'}});
  };

  #render(): void {
    const props = this.#props;
    // The element can be connected before it gets its props.
    if (!props) {
      return;
    }
    render(
      html`<div class="chat-ui">
        <main @scroll=${this.#onScroll}>
          ${this.#renderContent(props)}
          ${props.isReadOnly ? renderReadOnlyBar(props) : renderInputForm(props, this.#submit)}
        </main>
        ${renderDisclaimer(props.disclaimerText)}
      </div>`,
      this.#shadow,
    );
  }

  #renderContent(props: ChatViewProps): TemplateResult {
    // The order matters: missing consent hides everything else, and availability is checked before
    // any chat is shown.
    if (props.state === 'consent-view') {
      return renderMissingConsent();
    }
    if (props.vureAvailability !== 'available') {
      return renderUnavailability(props.vureAvailability);
    }
    if (!props.conversationType) {
      return renderExploreView();
    }
    return props.messages.length
      ? html`<div class="messages-container" ${Directives.ref(this.#messagesReplaced)}>
          ${renderMessages(props, this.#useSuggestion)}
        </div>`
      : renderEmptyConversation(props, this.#useSuggestion);
  }
}

customElements.define('rorezuvu-ai-chat-view', ChatView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-ai-chat-view': ChatView;
  }
}
