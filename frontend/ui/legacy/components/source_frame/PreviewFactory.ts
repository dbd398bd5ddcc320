import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import type {Widget} from '#ui/legacy/Widget.ts';
import {ResourceSourceFrame} from './ResourceSourceFrame.ts';

export class PreviewFactory {
  /** The view that shows best what a resource is; null for binary content that has none. */
  static async createPreview(provider: ContentProvider, mimeType: string): Promise<Widget | null> {
    return ResourceSourceFrame.createSearchableView(provider, mimeType);
  }
}
