/*
 * Runs the explanation of a console message as a small state machine and draws each state into a
 * shadow root. Availability, the feature setting and consent decide in `#run` whether the view
 * stops at a teaser or calls `#generate`, which turns every partial answer of the client into a
 * new `insight` state. After construction the state changes only through `#setState`, which also
 * renders and looks after the focus. Settings, host events and reconnection can trigger `#run` at
 * different times, so it acts only on a `loading` state with no request under way. The rating and
 * the open references are kept outside the state and so outlast the partial answers that replace
 * it.
 */
import {Marked} from 'marked';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {HostConfigTracker} from '#core/host/HostConfigTracker.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {type AccessPrecondition, VureClient} from '#core/host/VureClient.ts';
import type {VureAnswer, VureRequest} from '#core/host/VureProtocol.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import linkStyles from '#ui/components/helpers/link.css?inline';
import {MarkdownInsightRenderer} from '#ui/components/markdown_view/MarkdownInsightRenderer.ts';
import {render} from '#ui/lit/lit.ts';
import type {Prompt, PromptBuilder} from '../PromptBuilder.ts';
import type {ConsoleInsightState, Insight} from './ConsoleInsightState.ts';
import {citationExtension, insertCitations} from './citations.ts';
import styles from './consoleInsight.css?inline';
import {renderInsight} from './renderInsight.ts';

/** Sent after the closing animation, when the explanation can be removed. */
export class CloseEvent extends Event {
  static readonly eventName = 'close';

  constructor() {
    // `composed` lets the event leave the shadow trees that the element may sit in, and `bubbles`
    // lets an ancestor listen for it.
    super(CloseEvent.eventName, {bubbles: true, composed: true});
  }
}

/** Metrics codes of failures, by the start of the error message. The first match counts. */
const FAILURES: ReadonlyArray<[RegExp, number]> = [
  [/^Server responded: permission denied$/, Action.InsightErroredPermissionDenied],
  [/^Cannot send request:/, Action.InsightErroredCannotSend],
  [/^Request failed:/, Action.InsightErroredRequestFailed],
  [/^Cannot parse chunk:/, Action.InsightErroredCannotParseChunk],
  [/^Unknown chunk result$/, Action.InsightErroredUnknownChunk],
  [/^Server responded:/, Action.InsightErroredApi],
  [/^/, Action.InsightErroredOther],
];

/**
 * The key type leaves out 'available' alone, so a new precondition doesn't compile until it gets a
 * state here.
 */
const STATES: Record<Exclude<AccessPrecondition, 'available'>, ConsoleInsightState> = {
  'no-account-email': {type: 'not-logged-in'},
  'sync-is-paused': {type: 'sync-is-paused'},
  'no-internet': {type: 'offline'},
};

/** Explains one message of the Console, below its row. It asks for consent first and requests the answer only once. */
export class ConsoleInsight extends HTMLElement {
  /** Shows the answer at once, without the typing animation. */
  disableAnimations = false;
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #promptBuilder: PromptBuilder;
  readonly #client: VureClient;
  /**
   * If it is missing, `#isFeatureOn` is false and a view that could load ends at
   * 'setting-is-not-true'.
   */
  readonly #enabledSetting?: Setting<boolean>;
  readonly #onboardingFinished = Settings.instance().createLocalSetting('console-insights-onboarding-finished', false);
  /**
   * Only read here. Either this or `#onboardingFinished` counts as consent.
   */
  readonly #skipReminder = Settings.instance().createSetting('console-insights-skip-reminder', false, 'Session');
  readonly #renderer = new MarkdownInsightRenderer(index => void this.#showCitation(index));
  /**
   * An own instance keeps the citation syntax out of the global `marked` configuration.
   */
  readonly #markdown = new Marked({extensions: [citationExtension]});
  /**
   * The last known result, which `#refreshAvailability` compares with to tell a real change from a
   * repeated event.
   */
  #availability: AccessPrecondition;
  #state: ConsoleInsightState;
  /**
   * True from the start of `#generate` to its end. The state can still be 'loading' in that time,
   * so the type alone wouldn't prevent a second request.
   */
  #isGenerating = false;
  /**
   * Undefined until the first vote, which is final.
   */
  #rating?: boolean;
  /**
   * Written by the user's toggling and by `#showCitation`. Passing it to each render keeps the
   * list as it is while further parts of the answer arrive.
   */
  #areReferencesOpen = false;

  constructor(promptBuilder: PromptBuilder, client: VureClient, availability: AccessPrecondition) {
    super();
    this.#promptBuilder = promptBuilder;
    this.#client = client;
    this.#availability = availability;
    this.#enabledSetting = Settings.instance().moduleSettings.get('console-insights-enabled') as Setting<boolean>;
    // Needs the availability from above, and `#render` needs this state in turn, so the order of
    // these lines matters.
    this.#state = this.#stateOfAvailability();
    adoptStyles(this.#shadow, linkStyles, styles);
    this.#render();
    // Keep these events from the Console, which would handle shortcuts and select rows.
    for (const type of ['keydown', 'keyup', 'keypress', 'click']) {
      this.addEventListener(type, event => event.stopPropagation());
    }
    // Marks the view as never shown. `connectedCallback` uses the class to tell the first
    // connection from later ones.
    this.classList.add('opening');
  }

  /**
   * A constructor can't await, so the check runs first and the very first render already shows the
   * right state.
   */
  static async create(promptBuilder: PromptBuilder, client: VureClient): Promise<ConsoleInsight> {
    return new ConsoleInsight(promptBuilder, client, await VureClient.checkAccessPreconditions());
  }

  connectedCallback(): void {
    this.#enabledSetting?.addChangeListener(this.#onEnabledSettingChanged);
    HostConfigTracker.instance().addEventListener('vureAvailabilityChanged', this.#refreshAvailability);
    // Events are missed while the element is detached, so the availability is checked again on
    // each connection.
    void this.#refreshAvailability();
    if (this.classList.contains('opening')) {
      // Counts views that go straight to the request, without a click on the consent button.
      if (this.#state.type === 'loading' && this.#isFeatureOn && this.#hasConsent) {
        userMetrics.actionTaken(Action.GeneratingInsightWithoutDisclaimer);
      }
      // A row that is scrolled back into view shows the explanation as it was.
      void this.#focusTitle().then(() => this.classList.remove('opening'));
    }
    // A teaser may be outdated after a detached period. If consent was stored meanwhile, a view
    // that showed 'consent-reminder' becomes 'loading' with consent, and `#run` sends the request.
    // Answers and errors stay as they are.
    if (this.#state.type !== 'insight' && this.#state.type !== 'error') {
      this.#setState(this.#stateOfAvailability());
    }
    this.#run();
  }

  /**
   * A request under way isn't stopped: its answer is rendered into the detached element and is
   * there when the row returns.
   */
  disconnectedCallback(): void {
    this.#enabledSetting?.removeChangeListener(this.#onEnabledSettingChanged);
    HostConfigTracker.instance().removeEventListener('vureAvailabilityChanged', this.#refreshAvailability);
  }

  // ---- From state to state

  get #isFeatureOn(): boolean {
    return this.#enabledSetting?.getIfNotDisabled() === true && !hostConfig.vureAvailability?.blockedByAge;
  }

  get #hasConsent(): boolean {
    return this.#onboardingFinished.get() || this.#skipReminder.get();
  }

  /**
   * 'loading' holds consent as it was at this moment, and `#run` reads that copy. Code that
   * changes consent therefore has to set a new state as well.
   */
  #stateOfAvailability(): ConsoleInsightState {
    return this.#availability === 'available'
      ? {type: 'loading', consentOnboardingCompleted: this.#hasConsent}
      : STATES[this.#availability];
  }

  #setState(state: ConsoleInsightState): void {
    // Compared before the state is overwritten. Successive parts of an answer share the type
    // 'insight', so they don't pull the focus to the title each time.
    const isOfNewType = state.type !== this.#state.type;
    this.#state = state;
    this.#render();
    if (isOfNewType) {
      // Read after rendering: if the focused control was removed, such as the consent button, the
      // focus has fallen back to the body and the title may take it.
      const focused = deepActiveElement(document);
      // Don't take the focus if the user has moved it elsewhere.
      if (!focused || focused === document.body || this.#shadow.contains(focused)) {
        void this.#focusTitle();
      }
    }
  }

  /**
   * Does nothing outside 'loading', so callers may invoke it after any state change. The setting
   * is checked before consent: with both missing, the user sees the opt-in teaser.
   */
  #run(): void {
    if (this.#state.type !== 'loading' || this.#isGenerating) {
      return;
    }
    if (!this.#isFeatureOn) {
      this.#setState({type: 'setting-is-not-true'});
      userMetrics.actionTaken(Action.InsightsOptInTeaserShown);
    } else if (!this.#state.consentOnboardingCompleted) {
      this.#setState({type: 'consent-reminder'});
      userMetrics.actionTaken(Action.InsightsReminderTeaserShown);
    } else {
      void this.#generate();
    }
  }

  readonly #onEnabledSettingChanged = (): void => {
    const isOn = this.#enabledSetting?.getIfNotDisabled();
    if (isOn) {
      // Turning the feature on is taken as consent and stored, so no reminder follows, in this
      // view or in later ones.
      this.#onboardingFinished.set(true);
    }
    if (this.#state.type === 'setting-is-not-true' && isOn) {
      this.#setState({type: 'loading', consentOnboardingCompleted: true});
      userMetrics.actionTaken(Action.InsightsOptInTeaserConfirmedInSettings);
      this.#run();
    }
    // The strict comparison leaves the reminder in place when the setting gives undefined instead
    // of a value.
    if (this.#state.type === 'consent-reminder' && isOn === false) {
      // `#run` ignores teasers, so the state passes through 'loading' for it to choose the next
      // one.
      this.#setState({type: 'loading', consentOnboardingCompleted: false});
      userMetrics.actionTaken(Action.InsightsReminderTeaserAbortedInSettings);
      this.#run();
    }
  };

  readonly #refreshAvailability = async (): Promise<void> => {
    const availability = await VureClient.checkAccessPreconditions();
    // An unchanged result ends here, so repeated events neither redraw the view nor retry after an
    // error.
    if (availability === this.#availability) {
      return;
    }
    this.#availability = availability;
    // Keep an answer that has arrived, even if the connection is lost.
    if (this.#state.type !== 'insight') {
      // From 'no-internet' to 'available' this gives 'loading', and `#run` goes on to a teaser or
      // the request. A view that shows an error starts again in the same way.
      this.#setState(this.#stateOfAvailability());
      this.#run();
    }
  };

  // ---- The answer

  async #generate(): Promise<void> {
    // Set before the first `await`, so a `#run` that follows directly already sees it.
    this.#isGenerating = true;
    try {
      const prompt = await this.#promptBuilder.buildPrompt();
      // Every answer replaces the previous insight as a whole, so it has to carry the text from
      // the beginning and not just the new part.
      for await (const answer of this.#ask(prompt)) {
        this.#setState(this.#insightOf(prompt, answer));
      }
      userMetrics.actionTaken(Action.InsightGenerated);
    } catch (error) {
      userMetrics.actionTaken(Action.InsightErrored);
      // The text has to match the client's message exactly. With any other failure, or before any
      // text has arrived, the view changes to 'error' and a partial answer is dropped.
      const isPartThere = this.#state.type === 'insight' && messageOf(error) === 'doVureConversation timed out';
      this.#setState(isPartThere ? {...(this.#state as Insight), completed: true, timedOut: true} : {type: 'error'});
    } finally {
      this.#isGenerating = false;
    }
  }

  /**
   * Wraps the client's stream to count the specific cause of a failure, then rethrows it so that
   * `#generate` counts the general one and sets the state. A failure of `buildPrompt` happens
   * outside and gets only the general count.
   */
  async *#ask({prompt}: Prompt): AsyncGenerator<VureAnswer, void, void> {
    try {
      const request: VureRequest = VureClient.buildConsoleInsightsRequest(prompt);
      yield* this.#client.fetch(request);
    } catch (error) {
      const message = messageOf(error);
      // `find` can't fail, as the last pattern matches every string. "Server responded: permission
      // denied" takes the first entry, while "Server responded: busy" falls through to
      // `InsightErroredApi`.
      userMetrics.actionTaken(FAILURES.find(([pattern]) => pattern.test(message))![1]);
      throw error;
    }
  }

  #insightOf({sources, isPageReloadRecommended}: Prompt, {explanation, metadata, completed}: VureAnswer): Insight {
    // Only the lexer gets the text with markers; the insight keeps `explanation` as it was
    // received.
    const {text, urls} = insertCitations(explanation, metadata);
    const insight: Omit<Insight, 'tokens' | 'validMarkdown'> = {
      type: 'insight',
      explanation,
      sources,
      isPageReloadRecommended,
      metadata,
      completed,
      directCitationUrls: urls,
    };
    try {
      const tokens = this.#markdown.lexer(text);
      for (const token of tokens) {
        // A trial whose result is dropped: a token that the renderer can't handle throws here,
        // inside the `try`, and not later in `#render`.
        this.#renderer.renderToken(token);
      }
      return {...insight, tokens, validMarkdown: true};
    } catch {
      userMetrics.actionTaken(Action.InsightErroredMarkdown);
      // Judged anew for each part, so a later part with valid markdown can bring the formatted
      // view back.
      return {...insight, tokens: [], validMarkdown: false};
    }
  }

  // ---- What the controls do

  readonly #confirmConsent = (): void => {
    this.#onboardingFinished.set(true);
    this.#setState({type: 'loading', consentOnboardingCompleted: true});
    userMetrics.actionTaken(Action.InsightsReminderTeaserConfirmed);
    void this.#generate();
  };

  readonly #close = async (): Promise<void> => {
    // The class stays on, so a second click is neither counted nor followed by another event.
    if (this.classList.contains('closing')) {
      return;
    }
    if (this.#state.type === 'consent-reminder') {
      userMetrics.actionTaken(Action.InsightsReminderTeaserCanceled);
    }
    this.classList.add('closing');
    // The class has to be set first, as it is what starts the animations that are awaited here.
    await this.#animationsEnd();
    this.dispatchEvent(new CloseEvent());
  };

  readonly #rate = (isPositive: boolean): void => {
    if (this.#state.type !== 'insight') {
      throw new Error('Unexpected state');
    }
    const {rpcGlobalId} = this.#state.metadata;
    // Checked before the rating is stored, so a failure leaves the buttons usable. An id of 0
    // counts as missing too.
    if (!rpcGlobalId) {
      throw new Error('RPC Id not in metadata');
    }
    if (this.#rating !== undefined) {
      return;
    }
    // Stored and rendered before the event is sent, so the buttons react without waiting for the
    // service.
    this.#rating = isPositive;
    this.#render();
    userMetrics.actionTaken(isPositive ? Action.InsightRatedPositive : Action.InsightRatedNegative);
    void this.#client.registerClientEvent({
      corresponding_vure_rpc_global_id: rpcGlobalId,
      disable_user_content_logging: hostConfig.vureAvailability?.disallowLogging ?? true,
      do_conversation_client_event: {user_feedback: {sentiment: isPositive ? 'POSITIVE' : 'NEGATIVE'}},
    });
  };

  /** Opens the source that a citation number in the text refers to. */
  async #showCitation(index: number): Promise<void> {
    const references = this.#shadow.querySelector<HTMLDetailsElement>('.references');
    if (this.#state.type !== 'insight' || !references) {
      return;
    }
    this.#areReferencesOpen = true;
    // Unfolds the list first, because a link inside closed details can't take the focus.
    this.#render();
    const link = references.querySelector<HTMLElement>(`[data-index="${index}"]`);
    if (!link) {
      return;
    }
    link.classList.add('highlighted');
    link.addEventListener('animationend', () => link.classList.remove('highlighted'), {once: true});
    // Scrolling earlier would aim at a position that still moves while the list unfolds.
    await Promise.allSettled(references.getAnimations().map(({finished}) => finished));
    link.scrollIntoView({behavior: 'auto', block: 'nearest'});
    link.focus();
  }

  // ---- Elements

  /** Resolves at once if the user prefers reduced motion. */
  async #animationsEnd(): Promise<void> {
    const animations = this.#shadow.querySelector('.wrapper')?.getAnimations() ?? [];
    // `finished` rejects when an animation is cancelled; `allSettled` treats that as an end as
    // well, so callers aren't left with an error.
    await Promise.allSettled(animations.map(({finished}) => finished));
  }

  /** Once the view stands still, unless the user has moved the focus by then. */
  async #focusTitle(): Promise<void> {
    // Remembered for comparison after the wait. If the focus was in some field and is still there,
    // the title takes it; if it has moved to another field meanwhile, it stays there.
    const focused = deepActiveElement(document);
    await this.#animationsEnd();
    const current = deepActiveElement(document);
    if (!current || current === document.body || current === focused) {
      // The title of a view that is partly out of sight would otherwise make the page jump.
      this.#shadow.querySelector<HTMLElement>('h2')?.focus({preventScroll: true});
    }
  }

  /**
   * Draws from the fields alone, so a method that changes one of them has to call this for the
   * change to show.
   */
  #render(): void {
    render(
      renderInsight(this.#state, {
        renderer: this.#renderer,
        isAnimated: !this.disableAnimations,
        rating: this.#rating,
        areReferencesOpen: this.#areReferencesOpen,
        getSearchQuery: () => this.#promptBuilder.getSearchQuery(),
        onReferencesToggled: isOpen => {
          this.#areReferencesOpen = isOpen;
        },
        onClose: this.#close,
        onConsent: this.#confirmConsent,
        onRate: this.#rate,
      }),
      this.#shadow,
    );
  }
}

/**
 * Anything can be thrown in JavaScript, and the patterns above need a string: an `Error` gives its
 * message, a thrown string gives itself.
 */
function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

// Has to run before the first `new ConsoleInsight`, which throws for a class that isn't
// registered.
customElements.define('rorezuvu-console-insight', ConsoleInsight);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-console-insight': ConsoleInsight;
  }
}
