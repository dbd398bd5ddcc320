import {ResourceType} from '#core/common/resources/ResourceType.ts';
import {countWtf8Bytes} from '#core/platform/StringUtilities.ts';
import type {PageResourceLoadInitiator} from '#core/sdk/page/PageResourceLoader.ts';
import {CompilerSourceMappingContentProvider} from '#core/sdk/source_maps/CompilerSourceMappingContentProvider.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import {type UISourceCode, UISourceCodeMetadata} from '#models/workspace/UISourceCode.ts';
import type {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';

/**
 * Adds an original source to its project. If the map doesn't contain its content, this is loaded from the URL when
 * needed, and `onFailure` is called if that fails.
 */
export function addAuthoredFile(
  project: ContentProviderBasedProject,
  file: UISourceCode,
  embeddedContent: string | null,
  initiator: PageResourceLoadInitiator,
  onFailure?: () => void,
): void {
  const [url, type] = [file.url(), file.contentType()];
  const mimeType = ResourceType.mimeFromURL(url) ?? type.canonicalMimeType();
  if (embeddedContent === null) {
    const provider = new CompilerSourceMappingContentProvider(url, type, initiator, onFailure);
    project.addUISourceCodeWithProvider(file, provider, null, mimeType);
  } else {
    const provider = StaticContentProvider.fromString(url, type, embeddedContent);
    const metadata = new UISourceCodeMetadata(null, countWtf8Bytes(embeddedContent));
    project.addUISourceCodeWithProvider(file, provider, metadata, mimeType);
  }
}
