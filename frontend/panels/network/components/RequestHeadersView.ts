/*
 * Draws a request as the categories General, Early Hints, Response and Request, and keeps them up
 * to date. Events of the request, changes of the overrides and user actions end in `render`, which
 * gathers them into one rendering per frame that reads the request afresh. The view itself holds
 * just display choices: which sides are raw, which raw texts are uncut, and which header to
 * reveal. Listeners on the request last while the view is shown, those on the overrides while it
 * is connected, so a hidden view doesn't follow the request.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {EventTypes, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import '#ui/components/buttons/Button.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {UIHeaderSection} from '../forward/UIRequestLocation.ts';
import './Category.ts';
import type {CategoryData} from './Category.ts';
import type {RevealTarget} from './headerSections.ts';
import {nameAndValue} from './nameAndValue.ts';
import './RequestHeaderSection.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {HEADERS_FILENAME} from '#models/persistence/headerOverrides.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {areOverridesOffered} from '#panels/persistence/overridesSetup.ts';
import {RESPONSE_HEADER_SECTION_DATA_KEY} from './ResponseHeaderSection.ts';
import styles from './requestHeadersView.css?inline';

const UIStrings = {
  general: 'General',
  earlyHintsHeaders: 'Early Hints Headers',
  responseHeaders: 'Response Headers',
  requestHeaders: 'Request Headers',
  requestUrl: 'Request URL',
  requestMethod: 'Request Method',
  statusCode: 'Status Code',
  remoteAddress: 'Remote Address',
  referrerPolicy: 'Referrer Policy',
  fromMemoryCache: '(from memory cache)',
  fromEarlyHints: '(from early hints)',
  fromServiceWorker: '(from service worker)',
  fromSignedexchange: '(from signed-exchange)',
  fromWebBundle: '(from Web Bundle)',
  fromPrefetchCache: '(from prefetch cache)',
  fromDiskCache: '(from disk cache)',
  showMore: 'Show more',
  revealHeaderOverrides: 'Reveal header override definitions',
  learnMoreAboutOverrides: 'Learn more about local overrides',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/RequestHeadersView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Compared with the trimmed text; a text of exactly this length is still shown whole.
 */
const SHOWN_RAW_LENGTH = 3000;

/**
 * `wasShown` and `willHide` both go through this list, so that what is added is also removed.
 */
const SHOWN_CHANGES: ReadonlyArray<keyof EventTypes> = [
  'RemoteAddressChanged',
  'FinishedLoading',
  'RequestHeadersChanged',
  'ResponseHeadersChanged',
];

type Side = 'request' | 'response';

/** The Headers tab: URL, method, status and headers, updated while the request is running. */
export class RequestHeadersView extends WrappableComponent {
  readonly #request: NetworkRequest;
  readonly #shadow = this.attachShadow({mode: 'open'});
  /** The sides whose raw headers are shown. */
  readonly #raw = new Set<Side>();
  /** The sides whose long raw text is shown in full. */
  readonly #whole = new Set<Side>();
  readonly #overridesListeners: EventDescriptor[] = [];
  /**
   * Kept after the scrolling so that the row stays highlighted in later renderings, until the view
   * is shown again.
   */
  #toReveal?: RevealTarget;
  /** Whether `#toReveal` still has to be scrolled to. This happens only once, so that the user can move on. */
  #isRevealing = false;
  /**
   * The pending rendering, or null if none has been asked for since the last one began.
   */
  #rendering: Promise<void> | null = null;

  constructor(request: NetworkRequest) {
    super();
    this.#request = request;
    this.setAttribute('jslog', `${VisualLogging.pane('headers').track({resize: true})}`);
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    if (!areOverridesOffered()) {
      return;
    }
    const fileChanged = ({data}: {data: UISourceCode}) => data.name() === HEADERS_FILENAME && this.render();
    this.#overridesListeners.push(
      WorkspaceImpl.instance().addEventListener('UISourceCodeAdded', fileChanged),
      WorkspaceImpl.instance().addEventListener('UISourceCodeRemoved', fileChanged),
      NetworkPersistenceManager.instance().addEventListener('ProjectChanged', this.render, this),
      overridesSetting().addChangeListener(this.render, this),
    );
  }

  disconnectedCallback(): void {
    removeEventListeners(this.#overridesListeners);
  }

  /**
   * Drops what the response section keeps on the request, since it belongs to headers that are now
   * out of date. It runs after the `render` listener, but the rendering itself waits for its frame
   * and so already finds the data gone.
   */
  #forgetEditedHeaders(): void {
    this.#request.deleteAssociatedData(RESPONSE_HEADER_SECTION_DATA_KEY);
  }

  override wasShown(): void {
    for (const change of SHOWN_CHANGES) {
      this.#request.addEventListener(change, this.render, this);
    }
    this.#request.addEventListener('ResponseHeadersChanged', this.#forgetEditedHeaders, this);
    // An old highlight must not return with the tab. `revealHeader` therefore has to be called
    // after the view is shown, or its target is lost.
    this.#toReveal = undefined;
  }

  override willHide(): void {
    for (const change of SHOWN_CHANGES) {
      this.#request.removeEventListener(change, this.render, this);
    }
    this.#request.removeEventListener('ResponseHeadersChanged', this.#forgetEditedHeaders, this);
  }

  /** Reveals a header, or the row of the General section with that title. */
  revealHeader(section: UIHeaderSection, header?: string): void {
    this.#toReveal = {section, header};
    this.#isRevealing = true;
    void this.render();
  }

  /** Renders at most once per frame and resolves when that is done. */
  override render(): Promise<void> {
    // `#rendering` is cleared before drawing, so a change that arrives from then on asks for
    // another frame, while callers before that share one promise.
    this.#rendering ??= RenderCoordinator.write(() => {
      this.#rendering = null;
      // No `host` is passed, so the listeners in these templates have to be closures rather than
      // bare methods.
      render(
        [this.#renderGeneral(), this.#renderEarlyHints(), this.#renderResponse(), this.#renderRequest()],
        this.#shadow,
      );
      // The flag has to stay set until the templates are built, because `#renderCategory` opens
      // the category with it. The scrolling needs the highlighted row in the DOM already, so a
      // section has to render as soon as its `data` is set, as `RequestHeaderSection` does.
      if (this.#isRevealing) {
        this.#isRevealing = false;
        this.#shadow.querySelector(`#${this.#toReveal?.section} .highlight`)?.scrollIntoView({block: 'center'});
      }
    });
    return this.#rendering;
  }

  /**
   * The `id` is what `render` looks up to scroll to a revealed row. `forceOpen` is true for the
   * one rendering that reveals; afterwards the user can fold the category. Without a `side` the
   * toggle event has no effect.
   */
  #renderCategory(
    section: UIHeaderSection,
    data: Omit<CategoryData, 'loggingContext' | 'forceOpen'>,
    content: TemplateResult,
    side?: Side,
  ): TemplateResult {
    const forceOpen = this.#isRevealing && this.#toReveal?.section === section;
    const toggleRaw = () => side && this.#toggle(this.#raw, side);
    return html`<rorezuvu-request-headers-category
      id=${section}
      role="group"
      aria-label=${data.title}
      .data=${{...data, forceOpen, loggingContext: data.name}}
      @togglerawevent=${toggleRaw}
      ><div class="content">${content}</div></rorezuvu-request-headers-category
    >`;
  }

  /**
   * `delete` returns false if the side was absent, and then it is added.
   */
  #toggle(sides: Set<Side>, side: Side): void {
    if (!sides.delete(side)) {
      sides.add(side);
    }
    void this.render();
  }

  // ---- General

  #renderGeneral(): TemplateResult {
    const request = this.#request;
    // The status code is 0 until a response arrives, and the method waits for it as well.
    const hasStatus = request.statusCode !== 0;
    const content = html`<div jslog=${VisualLogging.section('general')}>
      ${this.#renderGeneralRow(UIStrings.requestUrl, request.url())}
      ${hasStatus ? this.#renderGeneralRow(UIStrings.requestMethod, request.requestMethod) : nothing}
      ${hasStatus ? this.#renderGeneralRow(UIStrings.statusCode, renderStatus(request)) : nothing}
      ${this.#renderGeneralRow(UIStrings.remoteAddress, request.remoteAddress())}
      ${this.#renderGeneralRow(UIStrings.referrerPolicy, request.referrerPolicy())}
    </div>`;
    return this.#renderCategory('General', {name: 'general', title: i18nString(UIStrings.general)}, content);
  }

  #renderGeneralRow(title: string, value: unknown): TemplateResult | typeof nothing {
    // A value that is still unknown, such as an empty address, gives no row.
    if (!value) {
      return nothing;
    }
    const {section, header} = this.#toReveal ?? {};
    // Callers use the English title.
    const highlight = section === 'General' && header?.toLowerCase() === title.toLowerCase();
    return nameAndValue(i18nString(title), value, {highlight});
  }

  // ---- Headers

  #renderEarlyHints(): TemplateResult | typeof nothing {
    // Without early hints there is no such category. It has no raw switch of its own: its content
    // follows that of the Response category, since both read the 'response' entry of `#raw`.
    const request = this.#request;
    const headerCount = request.earlyHintsHeaders.length;
    if (!headerCount) {
      return nothing;
    }
    const data = {request, toReveal: this.#toReveal};
    const content = this.#raw.has('response')
      ? this.#renderRawText('response', request.responseHeadersText)
      : html`<rorezuvu-early-hints-header-section .data=${data}></rorezuvu-early-hints-header-section>`;
    const title = i18nString(UIStrings.earlyHintsHeaders);
    return this.#renderCategory('EarlyHints', {name: 'early-hints-headers', title, headerCount}, content);
  }

  #renderResponse(): TemplateResult {
    const request = this.#request;
    const text = request.responseHeadersText;
    const isRaw = this.#raw.has('response');
    const content =
      isRaw && text
        ? this.#renderRawText('response', text)
        : html`<rorezuvu-response-header-section
            .data=${{request, toReveal: this.#toReveal}}
            jslog=${VisualLogging.section('response-headers')}
          ></rorezuvu-response-header-section>`;
    // An undefined `checked` means that no raw switch is offered, which is the case without a raw
    // text.
    const data = {
      name: 'response-headers',
      title: i18nString(UIStrings.responseHeaders),
      headerCount: request.sortedResponseHeaders.length,
      additionalContent: renderOverrideLinks(request),
      checked: text ? isRaw : undefined,
    };
    return this.#renderCategory('Response', data, content, 'response');
  }

  #renderRequest(): TemplateResult {
    const request = this.#request;
    // Undefined for provisional headers, which therefore have rows but no raw switch.
    const text = request.requestHeadersText();
    const isRaw = this.#raw.has('request');
    const content =
      isRaw && text
        ? this.#renderRawText('request', text)
        : html`<rorezuvu-request-header-section
            .data=${{request, toReveal: this.#toReveal}}
            jslog=${VisualLogging.section('request-headers')}
          ></rorezuvu-request-header-section>`;
    const data = {
      name: 'request-headers',
      title: i18nString(UIStrings.requestHeaders),
      headerCount: request.requestHeaders().length,
      checked: text ? isRaw : undefined,
    };
    return this.#renderCategory('Request', data, content, 'request');
  }

  /**
   * Shortens a long text to its first 3000 characters and offers the rest by button and context
   * menu. Of 3001 characters the last is held back; asking for more adds the side to `#whole`,
   * from which nothing is removed, so that side stays uncut for the life of this view.
   */
  #renderRawText(side: Side, text: string): TemplateResult {
    const trimmed = text.trim();
    if (trimmed.length <= SHOWN_RAW_LENGTH || this.#whole.has(side)) {
      return html`<div class="raw-text">${trimmed}</div>`;
    }
    const showMore = () => {
      this.#whole.add(side);
      void this.render();
    };
    const showMenu = (event: Event) => {
      const contextMenu = new ContextMenu(event);
      contextMenu.newSection().appendItem(i18nString(UIStrings.showMore), showMore, {jslogContext: 'show-more'});
      void contextMenu.show();
    };
    const button = {variant: 'outlined', size: 'SMALL', jslogContext: 'raw-headers-show-more'};
    return html`<div class="raw-text" @contextmenu=${showMenu}>${trimmed.slice(0, SHOWN_RAW_LENGTH)}</div>
      <rorezuvu-button class="show-more" .data=${button} @click=${showMore}
        >${i18nString(UIStrings.showMore)}</rorezuvu-button
      >`;
  }
}

/**
 * A function, so that the setting is looked up on use and not when the module loads.
 */
const overridesSetting = () => moduleSetting<boolean>('persistence-network-overrides-enabled');

/**
 * Undefined leaves the category without links. The persistence manager is asked only if overrides
 * are offered, and it has to find a headers file for this URL.
 */
function renderOverrideLinks(request: NetworkRequest): TemplateResult | undefined {
  const file =
    areOverridesOffered() && NetworkPersistenceManager.instance().getHeadersUISourceCodeFromUrl(request.url());
  if (!file) {
    return undefined;
  }
  const revealFile = (event: Event): void => {
    event.preventDefault();
    void reveal(file);
  };
  return html`<span class="override-links">
    <x-link
      href=${documentationAddress('overrides')}
      aria-label=${i18nString(UIStrings.learnMoreAboutOverrides)}
      jslog=${VisualLogging.link('rorezuvu-override').track({click: true})}
      ><rorezuvu-icon name="help"></rorezuvu-icon
    ></x-link>
    <button
      title=${i18nString(UIStrings.revealHeaderOverrides)}
      jslog=${VisualLogging.link('reveal-header-overrides').track({click: true})}
      @click=${revealFile}
    >
      <rorezuvu-icon name="document" class=${overridesSetting().get() ? 'dot purple' : ''}></rorezuvu-icon>
      ${HEADERS_FILENAME}
    </button>
  </span>`;
}

function renderStatus(request: NetworkRequest): TemplateResult {
  const {statusCode} = request;
  const source = sourceOf(request);
  // 101 and 200 are green, as is 304 although it lies in the otherwise yellow range of 300 to 399;
  // 404 is red.
  const color = statusCode < 300 || statusCode === 304 ? 'green' : statusCode < 400 ? 'yellow' : 'red';
  // Empty parts are dropped, so a missing source or status text leaves no stray space, and 304
  // from the disk cache reads '304 Not Modified (from disk cache)'.
  const text = [statusCode, request.getInferredStatusText(), source].filter(Boolean).join(' ');
  return html`<span class="status ${color} ${source ? 'with-source' : ''}">${text}</span>`;
}

/** The source of a response that didn't come from the network. */
function sourceOf(request: NetworkRequest): string {
  // The order decides: if several sources apply, the first one wins, so a response from the memory
  // cache is not reported as one from the disk cache. If none applies, the result is an empty
  // string, which `renderStatus` leaves out.
  const sources: Array<[unknown, string]> = [
    [request.cachedInMemory(), UIStrings.fromMemoryCache],
    [request.fromEarlyHints(), UIStrings.fromEarlyHints],
    [request.fetchedViaServiceWorker, UIStrings.fromServiceWorker],
    [request.redirectSourceSignedExchangeInfoHasNoErrors(), UIStrings.fromSignedexchange],
    [request.webBundleInnerRequestInfo(), UIStrings.fromWebBundle],
    [request.fromPrefetchCache(), UIStrings.fromPrefetchCache],
    [request.cached(), UIStrings.fromDiskCache],
  ];
  const source = sources.find(([applies]) => applies);
  return source ? i18nString(source[1]) : '';
}

customElements.define('rorezuvu-request-headers', RequestHeadersView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-request-headers': RequestHeadersView;
  }
}
