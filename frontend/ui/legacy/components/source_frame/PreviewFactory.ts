/*
 * Turns a resource into the widget that previews it, by trying candidates in a fixed order and
 * returning at the first that fits. Images and fonts are settled by type alone, before the content
 * is requested here. For the rest the content is loaded and tried as XML, then as JSON, and plain
 * source text is the last resort. A failed load and an empty text each get an explaining widget
 * instead.
 */
import {ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {FontView} from './FontView.ts';
import {ImageView} from './ImageView.ts';
import {JSONView} from './JSONView.ts';
import {textOf} from './longText.ts';
import {ResourceSourceFrame} from './ResourceSourceFrame.ts';
import {XMLView} from './XMLView.ts';

const UIStrings = {
  failedToLoad: 'Failed to load response data',
  nothingToPreview: 'Nothing to preview',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/PreviewFactory', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Chooses the view that shows best what a resource is. */
export class PreviewFactory {
  /** Null for binary content that is neither image nor font. */
  static async createPreview(provider: ContentProvider, mimeType: string): Promise<Widget | null> {
    let resourceType = ResourceType.fromMimeType(mimeType);
    // A MIME type that says nothing useful leaves the choice to the type the provider states.
    if (resourceType === resourceTypes.Other) {
      resourceType = provider.contentType();
    }
    if (resourceType === resourceTypes.Image) {
      return new ImageView(mimeType, provider);
    }
    if (resourceType === resourceTypes.Font) {
      return new FontView(mimeType, provider);
    }

    const content = await provider.requestContentData();
    if (ContentData.isError(content)) {
      return new EmptyWidget(i18nString(UIStrings.failedToLoad), content.error);
    }
    if (!content.isTextContent) {
      return null;
    }
    const text = await textOf(content);
    if (!text) {
      return new EmptyWidget(i18nString(UIStrings.nothingToPreview), '');
    }
    // An XML result ends the search here, so the JSON parser sees just the text that XMLView
    // turned down.
    const parsedXML = XMLView.parseXML(text, content.mimeType);
    if (parsedXML) {
      return XMLView.createSearchableView(parsedXML);
    }
    // An empty MIME type would leave the source view without a type, so the provider's canonical
    // one steps in.
    const textType = mimeType || provider.contentType().canonicalMimeType();
    return (await JSONView.createView(text)) ?? ResourceSourceFrame.createSearchableView(provider, textType);
  }
}
