/*
 * Lets the user rate an answer, comment on the rating, report the answer and pick a follow-up
 * question. A rating is sent as soon as it is clicked and a comment follows in a second call, both
 * through `onFeedbackSubmit`. Rating, comment and form visibility are kept here, and each change
 * renders directly. The scroll buttons are handled outside the template: scroll and resize events
 * go through a throttler to `#updateScrollButtons`, which toggles their classes.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {AiPages} from '#panels/common/aiService.ts';
import '#ui/components/buttons/Button.ts';
import {textInputStyles} from '#ui/components/input/inputStyles.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './userActionRow.css?inline';

const SCROLL_BUTTONS_DELAY = 50;

// The assistant works in English only.
const TEXTS = {
  goodResponse: 'Good response',
  badResponse: 'Bad response',
  report: 'Report legal issue',
  scrollBack: 'Scroll to previous suggestions',
  scrollOn: 'Scroll to next suggestions',
  whyThisRating: 'Why did you choose this rating? (optional)',
  close: 'Close',
  additionalFeedback: 'Provide additional feedback',
  disclaimer: 'Submitted feedback will also include your conversation',
  submit: 'Submit',
};

export type Rating = 'POSITIVE' | 'NEGATIVE';
/**
 * The third value reports that a rating was withdrawn.
 */
export type Sentiment = Rating | 'SENTIMENT_UNSPECIFIED';

/** Below an answer: its rating, with a comment, and questions that could come next. */
export class UserActionRow extends Widget {
  showRateButtons = false;
  onFeedbackSubmit: (sentiment: Sentiment, comment?: string) => void = () => {};
  suggestions?: readonly string[];
  onSuggestionClick: (suggestion: string) => void = () => {};
  canShowFeedbackForm = false;
  /**
   * Undefined while nothing is rated. It outlives the form, so the thumb stays marked after a
   * comment is sent or the form is closed.
   */
  #rating?: Rating;
  #comment = '';
  #isShowingFeedbackForm = false;
  readonly #throttler = new Throttler(SCROLL_BUTTONS_DELAY);
  readonly #resizeObserver = new ResizeObserver(() => this.#scrolledOrResized());

  constructor(element?: HTMLElement) {
    super(true, false, element);
    this.registerRequiredCSS(textInputStyles, styles);
  }

  override wasShown(): void {
    super.wasShown();
    // Renders immediately instead of requesting an update, because the next line measures elements
    // that must exist by then.
    this.performUpdate();
    this.#updateScrollButtons();
  }

  override willHide(): void {
    // Counterpart to the `observe` call in `performUpdate`; showing the row again renders and so
    // starts observing anew.
    this.#resizeObserver.disconnect();
    super.willHide();
  }

  get #scrollContainer(): HTMLElement | null {
    return this.contentElement.querySelector('.suggestions-scroll-container');
  }

  // ---- Rating

  #rate(rating: Rating): void {
    // Clicking the active thumb takes the rating back: POSITIVE then POSITIVE gives undefined,
    // POSITIVE then NEGATIVE gives NEGATIVE.
    this.#rating = this.#rating === rating ? undefined : rating;
    this.#isShowingFeedbackForm = this.#rating !== undefined && this.canShowFeedbackForm;
    // Switching directly between thumbs keeps the form open, and with it the comment typed so far.
    // When the form goes, its input goes too, so the stored text must be cleared to match.
    if (!this.#isShowingFeedbackForm) {
      this.#comment = '';
    }
    // Sent without the comment, even if one has been typed; that waits for `#submit`.
    this.onFeedbackSubmit(this.#rating ?? 'SENTIMENT_UNSPECIFIED');
    this.performUpdate();
  }

  #setComment(comment: string): void {
    this.#comment = comment;
    this.performUpdate();
  }

  readonly #closeForm = (): void => {
    // Set before `#setComment`, which renders and thereby removes the form.
    this.#isShowingFeedbackForm = false;
    this.#setComment('');
  };

  readonly #submit = (event: Event): void => {
    // Keeps the browser from submitting the form itself, which would navigate away from the page.
    event.preventDefault();
    // Guards the handler independently of the disabled button, so an empty comment is not sent
    // however the event arises.
    if (this.#rating && this.#comment) {
      this.onFeedbackSubmit(this.#rating, this.#comment);
      this.#closeForm();
    }
  };

  // ---- Suggestions

  #scroll(direction: 1 | -1): void {
    const container = this.#scrollContainer;
    // Moves by one visible width: from 200 in a container 300 wide, forward goes to 500 and back
    // to -100, which the browser limits to 0.
    container?.scroll({left: container.scrollLeft + direction * container.clientWidth, top: 0, behavior: 'smooth'});
  }

  readonly #scrolledOrResized = (): void => {
    void this.#throttler.schedule(async () => this.#updateScrollButtons());
  };

  #updateScrollButtons(): void {
    const container = this.#scrollContainer;
    if (container) {
      const {scrollLeft, clientWidth, scrollWidth} = container;
      // Relies on document order, where `#renderSuggestions` puts the left button before the right
      // one. Both exist whenever the container does.
      const [left, right] = this.contentElement.querySelectorAll('.scroll-button-container');
      // One pixel of tolerance on both sides allows for fractional offsets. With a width of 300
      // and a content width of 500, an offset of 199.5 gives 500.5 and hides the right button,
      // though the exact end is 200.
      left.classList.toggle('hidden', scrollLeft <= 1);
      right.classList.toggle('hidden', scrollLeft + clientWidth + 1 >= scrollWidth);
    }
  }

  // ---- Elements

  override performUpdate(): void {
    const report = {
      variant: 'icon',
      size: 'SMALL',
      iconName: 'report',
      title: TEXTS.report,
      jslogContext: 'report',
    };
    render(
      html`<div class="ai-assistance-feedback-row">
          <div class="rate-buttons">
            ${
              this.showRateButtons
                ? html`${this.#renderRateButton('POSITIVE')}${this.#renderRateButton('NEGATIVE')}
                  <div class="vertical-separator"></div>`
                : nothing
            }
            <rorezuvu-button .data=${report} @click=${() => openInNewTab(AiPages.REPORT_CONTENT)}></rorezuvu-button>
          </div>
          ${this.suggestions?.length ? this.#renderSuggestions(this.suggestions) : nothing}
        </div>
        ${this.#isShowingFeedbackForm ? this.#renderForm() : nothing}`,
      this.contentElement,
    );
    const container = this.#scrollContainer;
    // A hidden row is not observed, since `willHide` has already disconnected the observer.
    // Observing also delivers a first report, so the scroll buttons are measured once suggestions
    // appear.
    if (container && this.isShowing()) {
      this.#resizeObserver.observe(container);
    }
  }

  #renderRateButton(rating: Rating): TemplateResult {
    const isPositive = rating === 'POSITIVE';
    // `toggled` follows `#rating`, and `toggleOnClick` is off so that the button does not switch
    // on its own and drift from it.
    const data = {
      variant: 'icon_toggle',
      size: 'SMALL',
      iconName: isPositive ? 'thumb-up' : 'thumb-down',
      toggledIconName: isPositive ? 'thumb-up-filled' : 'thumb-down-filled',
      toggleType: 'primary-toggle',
      toggleOnClick: false,
      toggled: this.#rating === rating,
      title: isPositive ? TEXTS.goodResponse : TEXTS.badResponse,
      jslogContext: isPositive ? 'thumbs-up' : 'thumbs-down',
    };
    return html`<rorezuvu-button .data=${data} @click=${() => this.#rate(rating)}></rorezuvu-button>`;
  }

  #renderSuggestions(suggestions: readonly string[]): TemplateResult {
    // Starts out hidden until measured. `side` is the only bound part of the class and does not
    // change for a given button, so later renders leave the attribute alone and the `hidden` class
    // toggled by `#updateScrollButtons` survives.
    const scrollButton = (side: 'left' | 'right', title: string): TemplateResult => {
      const iconName = `chevron-${side}`;
      const data = {variant: 'icon', size: 'SMALL', iconName, title, jslogContext: iconName};
      return html`<div class="scroll-button-container ${side} hidden">
        <rorezuvu-button .data=${data} @click=${() => this.#scroll(side === 'left' ? -1 : 1)}></rorezuvu-button>
      </div>`;
    };
    return html`<div class="suggestions-container">
      ${scrollButton('left', TEXTS.scrollBack)}
      <div class="suggestions-scroll-container" @scroll=${this.#scrolledOrResized}>
        ${suggestions.map(
          suggestion => html`<rorezuvu-button class="suggestion"
            .data=${{variant: 'outlined', title: suggestion, jslogContext: 'suggestion'}}
            @click=${() => this.onSuggestionClick(suggestion)}>${suggestion}</rorezuvu-button>`,
        )}
      </div>
      ${scrollButton('right', TEXTS.scrollOn)}
    </div>`;
  }

  #renderForm(): TemplateResult {
    const closeButton = {variant: 'icon', size: 'SMALL', iconName: 'cross', title: TEXTS.close, jslogContext: 'close'};
    // `disabled` follows the comment because `#setComment` renders on each input event. The text
    // field itself has no bound value, so those renders leave the typed text and the cursor alone.
    const submitButton = {
      variant: 'outlined',
      size: 'SMALL',
      type: 'submit',
      title: TEXTS.submit,
      jslogContext: 'send',
      disabled: !this.#comment,
    };
    return html`<form class="feedback-form" @submit=${this.#submit}>
      <div class="feedback-header">
        <h4 class="feedback-title">${TEXTS.whyThisRating}</h4>
        <rorezuvu-button aria-label=${TEXTS.close} .data=${closeButton} @click=${this.#closeForm}></rorezuvu-button>
      </div>
      <input type="text" class="rorezuvu-text-input feedback-input" placeholder=${TEXTS.additionalFeedback}
        jslog=${VisualLogging.textField('feedback').track({keydown: 'Enter'})}
        @input=${(event: Event) => this.#setComment((event.target as HTMLInputElement).value)}>
      <span class="feedback-disclaimer">${TEXTS.disclaimer}</span>
      <div>
        <rorezuvu-button aria-label=${TEXTS.submit} .data=${submitButton}>${TEXTS.submit}</rorezuvu-button>
      </div>
    </form>`;
  }
}
