/*
 * Picks a rendered form for a response body, while the base class does the loading message, the
 * attaching and the building just once. The choice runs from signed exchanges and web bundles
 * through JSON and HTML pages to the general preview factory, ending in an empty notice. Unlike
 * the base class, its `createPreview` does not put views into the shared map, so each instance
 * builds its own.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {legacyWrapper} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import {JSONView} from '#ui/legacy/components/source_frame/JSONView.ts';
import {textOf} from '#ui/legacy/components/source_frame/longText.ts';
import {PreviewFactory} from '#ui/legacy/components/source_frame/PreviewFactory.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {RequestHTMLView} from './RequestHTMLView.ts';
import {createErrorView, RequestResponseView} from './RequestResponseView.ts';
import {SignedExchangeInfoView} from './SignedExchangeInfoView.ts';

const UIStrings = {
  previewNotAvailable: 'Preview not available',
} as const;
const str_ = i18n.registerUIStrings('panels/network/RequestPreviewView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Types that a browser displays as a page. */
const PAGE_TYPES = new Set(['application/xhtml+xml', 'text/html', 'text/plain']);

/** Shows a response's body in the most suitable form. */
export class RequestPreviewView extends RequestResponseView {
  constructor(request: NetworkRequest) {
    super(request);
    this.element.setAttribute('jslog', `${VisualLogging.pane('preview').track({resize: true})}`);
  }

  protected override async showPreview(): Promise<Widget> {
    // The base method attaches the view before it returns, so the toolbar is appended after the
    // content.
    const view = await super.showPreview();
    if (view instanceof SimpleView) {
      const toolbar = new Toolbar();
      toolbar.className = 'network-item-preview-toolbar';
      this.element.append(toolbar);
      // Not awaited: the preview counts as ready at once, and the items join the toolbar when they
      // arrive.
      void view.toolbarItems().then(items => {
        for (const item of items) {
          toolbar.appendToolbarItem(item);
        }
      });
    }
    return view;
  }

  /** Returns null if the body is no page. */
  protected async htmlPreview(): Promise<Widget | null> {
    const content = await this.request.requestContentData();
    // Checked before the type, so a failed load shows its error for every MIME type instead of
    // falling through to the next kind of preview.
    if (ContentData.isError(content)) {
      return createErrorView(content.error);
    }
    if (!PAGE_TYPES.has(this.request.mimeType)) {
      return null;
    }
    // JSON is tried first because servers may label it as `text/html` or `text/plain`. Only a body
    // that gives no JSON view is displayed as a page.
    return (await JSONView.createView(await textOf(content))) ?? RequestHTMLView.create(content);
  }

  protected override async createPreview(): Promise<Widget> {
    if (this.request.signedExchangeInfo()) {
      return new SignedExchangeInfoView(this.request);
    }
    if (this.request.webBundleInfo()) {
      // Imported on demand, so the component is loaded only once a web bundle is previewed.
      const {WebBundleInfoView} = await import('../components/WebBundleInfoView.ts');
      return legacyWrapper(VBox, new WebBundleInfoView(this.request));
    }
    // Each step runs only if the one before gave null. An `image/png` body, for instance, is not
    // in `PAGE_TYPES`, so it goes on to the factory.
    return (
      (await this.htmlPreview()) ??
      (await PreviewFactory.createPreview(this.request, this.request.mimeType)) ??
      new EmptyWidget(i18nString(UIStrings.previewNotAvailable), '')
    );
  }
}
