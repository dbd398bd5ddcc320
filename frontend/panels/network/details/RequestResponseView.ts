/*
 * Loads a response body, chooses a text or binary view for it and covers the wait with a message.
 * Showing the view or revealing a position starts the work, and both share one promise. Finished
 * views are kept in a module-wide map keyed by request, so a new instance for the same request can
 * attach the existing one. Subclasses replace `createPreview` to choose other content and keep the
 * rest of the sequence.
 */
import {ResourceType} from '#core/common/resources/ResourceType.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {isError, type StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {isMinified} from '#models/text_utils/TextUtils.ts';
import {ResourceSourceFrame, SearchableContainer} from '#ui/legacy/components/source_frame/ResourceSourceFrame.ts';
import type {RevealPosition} from '#ui/legacy/components/source_frame/SourceFrame.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {BinaryResourceView} from './BinaryResourceView.ts';
import styles from './requestResponseView.css?inline';

const UIStrings = {
  thisRequestHasNoResponseData: 'This request has no response data available',
  noPreview: 'Nothing to preview',
  failedToLoadResponseData: 'Failed to load response data',
  waitingForResponse: 'Waiting for the response',
  loading: 'Loading…',
  onlyPartReported: 'Only a part of the content was reported',
} as const;
const str_ = i18n.registerUIStrings('panels/network/RequestResponseView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Most bodies load faster than a loading message could be read. */
const SHORT_WAIT_MS = 300;

/** Undefined until the first body is shown. */
let contentViews: WeakMap<NetworkRequest, Widget> | undefined;

/**
 * Keeps the view of each body, with its formatting and search, while other requests are selected. The requests themselves
 * stay in memory when the log is emptied, so the views are dropped with the log.
 */
function keptViews(): WeakMap<NetworkRequest, Widget> {
  if (!contentViews) {
    // Registered only on the first call, as the map exists from then on. A reset swaps in a new
    // map, so callers should fetch it through this function each time and not hold on to it.
    NetworkLog.instance().addEventListener('Reset', ({data}) => {
      if (data.clearIfPreserved) {
        contentViews = new WeakMap();
      }
    });
    contentViews = new WeakMap();
  }
  return contentViews;
}

/** Shows a response's body as received: text or bytes. Loads it when first shown. */
export class RequestResponseView extends VBox {
  readonly request: NetworkRequest;
  /**
   * Holds the promise and not the widget, so a second caller during loading waits for the same
   * work.
   */
  #contentView: Promise<Widget> | null = null;
  #cutContentNote: Element | null = null;

  constructor(request: NetworkRequest) {
    super();
    this.registerRequiredCSS(styles);
    this.request = request;
    this.element.classList.add('request-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('response').track({resize: true})}`);
  }

  override wasShown(): void {
    super.wasShown();
    void this.doShowPreview();
  }

  /** Builds the content once. */
  doShowPreview(): Promise<Widget> {
    // `wasShown` and `revealPosition` can both arrive before the content is ready. The assignment
    // happens synchronously, so just one of them starts `showPreview`.
    this.#contentView ??= this.showPreview();
    return this.#contentView;
  }

  protected async showPreview(): Promise<Widget> {
    const {isRunning} = this.request;
    const waitingView = new EmptyWidget(i18nString(isRunning ? UIStrings.waitingForResponse : UIStrings.loading), '');
    // A running request may take long, so its message appears without a delay. Otherwise a body
    // that arrives within 300 ms is shown with no message flashing up first.
    const timer = setTimeout(() => waitingView.show(this.element), isRunning ? 0 : SHORT_WAIT_MS);
    const contentView = await this.createPreview();
    // The timer has to be cleared as well as the view detached: if it fired later, it would put
    // the waiting message next to the content.
    clearTimeout(timer);
    waitingView.detach();
    // Added before the content is attached, so the note stands above it.
    if (this.request.isContentCut) {
      this.#cutContentNote = this.element.createChild('div', 'cut-content-note');
      this.#cutContentNote.textContent = i18nString(UIStrings.onlyPartReported);
    }
    contentView.show(this.element);
    return contentView;
  }

  protected async createPreview(): Promise<Widget> {
    let contentView = keptViews().get(this.request);
    if (!contentView) {
      const content = await this.request.requestStreamingContent();
      if (isError(content)) {
        return createErrorView(content.error);
      }
      // An empty body counts as final only if the request has finished and nothing was cut off.
      // Before that, more content may still arrive. Status 204 means no content by definition, so
      // it does not wait for this.
      const isEmpty = this.request.finished && !this.request.isContentCut && content.content().isEmpty;
      if (isEmpty || this.request.statusCode === 204) {
        return new EmptyWidget(i18nString(UIStrings.noPreview), i18nString(UIStrings.thisRequestHasNoResponseData));
      }
      // The note is read when the event fires and not now, because `showPreview` creates it only
      // after this method has returned.
      void content.once('Completed').then(() => this.#cutContentNote?.remove());
      // Another view of the same request may have created it meanwhile.
      contentView = keptViews().get(this.request) ?? createContentView(this.request, content);
      // A view of partial content is not kept, so the next instance requests the content again.
      if (!this.request.isContentCut) {
        keptViews().set(this.request, contentView);
      }
    }
    return contentView;
  }

  /** Does nothing if the content has no lines. */
  async revealPosition(position: RevealPosition): Promise<void> {
    const contentView = await this.doShowPreview();
    // Binary views, errors and empty notices are not searchable containers and have no position to
    // reveal.
    if (contentView instanceof SearchableContainer) {
      contentView.revealPosition(position);
    }
  }
}

export function createErrorView(error: string): EmptyWidget {
  return new EmptyWidget(i18nString(UIStrings.failedToLoadResponseData), error);
}

function createContentView(request: NetworkRequest, content: StreamingContentData): Widget {
  const isJSON = ResourceType.simplifyContentType(request.mimeType) === 'application/json';
  // The resource type's canonical MIME type wins over the header's, so a script served as
  // `text/plain` can still be treated as a script. JSON keeps its own type, and an empty canonical
  // type falls back to the request's.
  const mimeType = (!isJSON && request.resourceType().canonicalMimeType()) || request.mimeType;
  const isText = content.isTextContent;
  const isScript = isText && mimeType === 'text/javascript';
  const mediaType = ResourceType.mediaTypeForMetrics(
    mimeType,
    request.resourceType().isFromSourceMap(),
    isScript && isMinified(content.content().text),
    false,
    false,
  );
  userMetrics.networkPanelResponsePreviewOpened(mediaType);
  // WebAssembly is not text content but also goes to the searchable view. Other binary content
  // gets the byte view.
  return isText || content.mimeType === 'application/wasm'
    ? ResourceSourceFrame.createSearchableView(request, mimeType)
    : new BinaryResourceView(content, request.url(), request.resourceType());
}
