/*
 * Shows a request in two tabs, one for its headers and one for its body. The tab that the user
 * picked last is kept in a setting and selected whenever a view of this kind is shown, so that the
 * choice carries over from one cache entry to the next.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {RequestHeadersView} from '#panels/network/components/RequestHeadersView.ts';
import {RequestPreviewView} from '#panels/network/details/RequestPreviewView.ts';
import {legacyWrapper} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  headers: 'Headers',
  preview: 'Preview',
} as const;
const str_ = i18n.registerUIStrings('panels/application/cache/CacheEntryRequestView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The headers and the body of a cached response, as the Network panel shows them. */
export class CacheEntryRequestView extends VBox {
  readonly #tabs = new TabbedPane();
  readonly #tabSetting = Settings.instance().createSetting('cache-storage-view-tab', 'preview');

  constructor(request: NetworkRequest) {
    super();
    this.#tabs.element.setAttribute('jslog', `${VisualLogging.section('network-item-preview')}`);
    this.#tabs.appendTab(
      'headers',
      i18nString(UIStrings.headers),
      legacyWrapper(VBox, new RequestHeadersView(request)),
    );
    this.#tabs.appendTab('preview', i18nString(UIStrings.preview), new RequestPreviewView(request));
    // Only a choice made by the user is stored. The selections made by code in wasShown would
    // otherwise overwrite it, the fallback to the headers included.
    this.#tabs.addEventListener('TabSelected', ({data}) => data.isUserGesture && this.#tabSetting.set(data.tabId));
    this.#tabs.show(this.element);
  }

  override wasShown(): void {
    super.wasShown();
    // The setting is read at each showing and not once in the constructor, as another entry's view
    // may have changed it meanwhile. A stored id that matches no tab falls back to the headers.
    if (!this.#tabs.selectTab(this.#tabSetting.get())) {
      this.#tabs.selectTab('headers');
    }
  }
}
