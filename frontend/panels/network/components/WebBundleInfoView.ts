/*
 * Lists the resources inside a web bundle, under a header with the bundle's name and a help link.
 * The constructor takes the name and the URLs from the request, and render uses only these, so the
 * view doesn't follow later changes to the request. Each URL becomes one grid row whose icon is
 * derived from the URL alone.
 */
import {ResourceType} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/legacy/components/data_grid/DataGridElement.ts';
import '#ui/legacy/controls/XLink.ts';
import styles from './webBundleInfoView.css?inline';

const UIStrings = {
  bundledResource: 'Bundled resource',
  learnMore: 'Learn more',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/WebBundleInfoView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const EXPLAINER = 'https://github.com/WICG/webpackage/blob/main/explainers/subresource-loading.md';

/** The resources inside a web bundle. */
export class WebBundleInfoView extends WrappableComponent {
  readonly #root = this.attachShadow({mode: 'open'});
  readonly #name: string;
  readonly #urls: readonly string[];

  /**
   * The request must already have bundle info, otherwise construction fails before a view exists.
   * Callers therefore have to check webBundleInfo first.
   */
  constructor(request: NetworkRequest) {
    super();
    const info = request.webBundleInfo();
    if (!info) {
      throw new Error('Trying to render a Web Bundle info without providing data');
    }
    this.#name = request.parsedURL.lastPathComponent;
    // Info without a URL list gives an empty list, so the grid shows its heading and no rows.
    this.#urls = info.resourceUrls ?? [];
    adoptStyles(this.#root, styles);
    this.setAttribute('jslog', `${VisualLogging.pane('webbundle').track({resize: true})}`);
  }

  override async render(): Promise<void> {
    const template = html`<header>
        <rorezuvu-icon name="bundle"></rorezuvu-icon>${this.#name}
        <x-link href=${EXPLAINER} aria-label=${i18nString(UIStrings.learnMore)}
          jslog=${VisualLogging.link('webbundle-explainer').track({click: true})}><rorezuvu-icon name="help"></rorezuvu-icon></x-link>
      </header>
      <rorezuvu-data-grid striped name=${i18nString(UIStrings.bundledResource)}>
        <table>
          <tr><th id="url">${i18nString(UIStrings.bundledResource)}</th></tr>
          ${this.#urls.map(renderRow)}
        </table>
      </rorezuvu-data-grid>`;
    // Rendering into the same root again lets Lit update the existing nodes instead of adding a
    // second header and grid.
    render(template, this.#root);
  }
}

/**
 * The MIME type is guessed from the URL, as no response is consulted. A type from
 * fromMimeTypeOverride takes precedence; fromMimeType is asked only if that gives null or
 * undefined.
 */
function renderRow(url: string) {
  const mimeType = ResourceType.mimeFromURL(url);
  const {iconName, color} = PanelUtils.iconDataForResourceType(
    ResourceType.fromMimeTypeOverride(mimeType) ?? ResourceType.fromMimeType(mimeType),
  );
  // The grid copies the cells. Copies keep attributes but no properties, and this style sheet doesn't apply to them.
  return html`<tr><td><rorezuvu-icon name=${iconName} style="color: ${color}; vertical-align: middle"></rorezuvu-icon> ${url}</td></tr>`;
}

// Must run before the class is constructed, since the browser rejects unregistered element
// classes.
customElements.define('rorezuvu-web-bundle-info', WebBundleInfoView);
