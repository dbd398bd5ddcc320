/*
 * Draws the sources of a prompt as a list of buttons in a shadow root, followed by an optional
 * hint to reload the page. The two inputs are properties that can only be written, and both
 * setters redraw the list at once, so they can be set in any order. A click passes the text of its
 * source on to a new tab.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {openDataInNewTab} from '#panels/common/openDataInNewTab.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import linkStyles from '#ui/components/helpers/link.css?inline';
import '#ui/components/icon_button/Icon.ts';
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type Source, SourceType} from '../PromptBuilder.ts';
import styles from './consoleInsightSourcesList.css?inline';

const UIStrings = {
  consoleMessage: 'Console message',
  stackTrace: 'Stacktrace',
  networkRequest: 'Network request',
  relatedCode: 'Related code',
  opensInNewTab: '(opens in a new tab)',
  reloadRecommendation:
    'Reload the page to capture related network request data for this message in order to create a better insight.',
} as const;
const str_ = i18n.registerUIStrings('panels/explain/components/ConsoleInsightSourcesList', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Holds the untranslated strings, which `#render` looks up when it draws. A new source type
 * doesn't compile until it has a label here.
 */
const LABELS: Record<SourceType, string> = {
  [SourceType.MESSAGE]: UIStrings.consoleMessage,
  [SourceType.STACKTRACE]: UIStrings.stackTrace,
  [SourceType.NETWORK_REQUEST]: UIStrings.networkRequest,
  [SourceType.RELATED_CODE]: UIStrings.relatedCode,
};

/** Lists the data that was sent to the service. Each entry opens the exact text. */
export class ConsoleInsightSourcesList extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * The empty default lets the reload hint be set first: the list then shows no entries, just the
   * hint.
   */
  #sources: readonly Source[] = [];
  #isPageReloadRecommended = false;

  constructor() {
    super();
    adoptStyles(this.#shadow, linkStyles, styles);
  }

  set sources(sources: readonly Source[]) {
    // Keeps the caller's array itself. Changing it in place shows nothing new until a setter runs
    // again.
    this.#sources = sources;
    this.#render();
  }

  set isPageReloadRecommended(isPageReloadRecommended: boolean) {
    this.#isPageReloadRecommended = isPageReloadRecommended;
    this.#render();
  }

  /**
   * Entries are keyed by their text, so an entry that stays keeps its button, and with it the
   * focus, when others come or go. They are buttons because there is no URL before the click, but
   * `role="link"` announces them as links.
   */
  #render(): void {
    render(
      html`<ul>
        ${Directives.repeat(
          this.#sources,
          ({value}) => value,
          ({type, value}) => {
            const label = i18nString(LABELS[type]);
            return html`<li>
              <button class="link" role="link" title="${label} ${i18nString(UIStrings.opensInNewTab)}"
                jslog=${VisualLogging.link(`source-${type}`).track({click: true})}
                @click=${() => openDataInNewTab(value, 'text/plain;charset=utf-8')}>
                <rorezuvu-icon name="open-externally"></rorezuvu-icon>${label}
              </button>
            </li>`;
          },
        )}
        ${
          this.#isPageReloadRecommended
            ? html`<li class="warning">
                <rorezuvu-icon name="warning"></rorezuvu-icon>${i18nString(UIStrings.reloadRecommendation)}
              </li>`
            : nothing
        }
      </ul>`,
      this.#shadow,
    );
  }
}

// Importing the module registers the tag, so markup elsewhere can use it without naming the class.
customElements.define('rorezuvu-console-insight-sources-list', ConsoleInsightSourcesList);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-console-insight-sources-list': ConsoleInsightSourcesList;
  }
}
