/*
 * Leads from a question to the host, whether a survey may be shown, to a button and then to a
 * message about the outcome. Setting `data` starts in "Checking"; the answer leads to "ShowLink"
 * or "DontShowLink", a click to "Sending", and the second answer to "SurveyShown" or "Failed".
 * Answers pass through `#enter`, which compares them with the current data and then renders.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import linkStyles from '../helpers/link.css?inline';
import '../icon_button/Icon.ts';
import styles from './surveyLink.css?inline';

const UIStrings = {
  openingSurvey: 'Opening survey …',
  thankYouForYourFeedback: 'Thank you for your feedback',
  anErrorOccurredWithTheSurvey: 'An error occurred with the survey',
} as const;
const str_ = i18n.registerUIStrings('ui/components/survey_link/SurveyLink', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type State = 'Checking' | 'ShowLink' | 'DontShowLink' | 'Sending' | 'SurveyShown' | 'Failed';

export interface SurveyLinkData {
  trigger: string;
  promptText: string;
  canShowSurvey: (trigger: string, callback: (answer: {canShowSurvey: boolean}) => void) => void;
  showSurvey: (trigger: string, callback: (answer: {surveyShown: boolean}) => void) => void;
}

/** Offers a survey where the host allows one, and is empty elsewhere. */
export class SurveyLink extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data?: SurveyLinkData;
  #state: State = 'Checking';

  /**
   * Data and state are set before the host is asked, since it may answer within the call, and
   * `#enter` drops answers for any other data.
   */
  set data(data: SurveyLinkData) {
    this.#data = data;
    this.#state = 'Checking';
    data.canShowSurvey(data.trigger, ({canShowSurvey}) =>
      this.#enter(data, canShowSurvey ? 'ShowLink' : 'DontShowLink'),
    );
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, linkStyles, styles);
  }

  /** Ignores an answer for data that was replaced meanwhile. */
  #enter(data: SurveyLinkData, state: State): void {
    if (data === this.#data) {
      this.#state = state;
      this.#render();
    }
  }

  /**
   * Holds on to the data of the click, so that the answer is matched with it. "Sending" comes
   * before the call, or it would overwrite an answer given at once.
   */
  readonly #sendSurvey = (): void => {
    const data = this.#data!;
    this.#enter(data, 'Sending');
    data.showSurvey(data.trigger, ({surveyShown}) => this.#enter(data, surveyShown ? 'SurveyShown' : 'Failed'));
  };

  #text(): string {
    switch (this.#state) {
      case 'Sending':
        return i18nString(UIStrings.openingSurvey);
      case 'SurveyShown':
        return i18nString(UIStrings.thankYouForYourFeedback);
      case 'Failed':
        return i18nString(UIStrings.anErrorOccurredWithTheSurvey);
      // Only "ShowLink" gets here, as `#render` returns early for the other two.
      default:
        return this.#data!.promptText;
    }
  }

  #render(): void {
    if (this.#state === 'Checking' || this.#state === 'DontShowLink') {
      return;
    }
    // After the click the button is disabled, so a second click can't send the survey again.
    const isLink = this.#state === 'ShowLink';
    const look = isLink ? '' : this.#state === 'Sending' ? 'pending-link' : 'disabled-link';
    render(
      html`<button
        class="link ${look}"
        tabindex=${isLink ? 0 : -1}
        ?disabled=${!isLink}
        aria-disabled=${!isLink}
        @click=${this.#sendSurvey}
      >
        <rorezuvu-icon name="review"></rorezuvu-icon>${this.#text()}
      </button>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-survey-link', SurveyLink);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-survey-link': SurveyLink;
  }
}
