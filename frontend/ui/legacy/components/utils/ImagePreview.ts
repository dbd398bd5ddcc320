/*
 * Builds a card for an image: the picture itself, then table rows with its dimensions, file size
 * and source. It first looks for a resource of the image type behind the address, then waits until
 * the browser has loaded it, and creates the table only after that, because the natural size is
 * not known earlier. Either step can end in null. A separate query asks an element of the page for
 * its drawn size and chosen source, in the shape that the card's options accept.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {aspectRatio} from '#core/platform/NumberUtilities.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {resourceForURL} from '#models/bindings/ResourceUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import styles from './imagePreview.css?inline';

const UIStrings = {
  renderedSize: 'Rendered size:',
  renderedAspectRatio: 'Rendered aspect ratio:',
  intrinsicSize: 'Intrinsic size:',
  intrinsicAspectRatio: 'Intrinsic aspect ratio:',
  fileSize: 'File size:',
  currentSource: 'Current source:',
  sizeInPixels: '{PH1} × {PH2} px',
  imageFromS: 'Image from {PH1}',
  unknownSource: 'unknown source',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/utils/ImagePreview', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Limits just the text of the source link; a click still opens the full address.
 */
const MAX_SOURCE_LENGTH = 100;

/** How the page draws an image. */
export interface PrecomputedFeatures {
  renderedWidth: number;
  renderedHeight: number;
  /** Which of the sources on offer the browser chose. */
  currentSrc?: string;
}

export interface ImagePreviewOptions {
  /**
   * Without these the natural size is shown as the rendered one.
   */
  precomputedFeatures?: PrecomputedFeatures;
  imageAltText?: string;
  /**
   * Becomes a class name of the image's frame and of the title cells.
   */
  align?: 'center' | 'start';
  /** Leaves out the file's size and source. */
  hideFileData?: boolean;
}

/** An element of the page, as far as its image is concerned. */
interface ImageNode {
  nodeName(): string;
  resolveToObject(objectGroup?: string): Promise<RemoteObject | null>;
}

/** The card that shows the image behind an address. */
export class ImagePreview {
  /** Null for what is no image that the page has loaded. */
  static async build(
    _target: Target | null,
    originalImageURL: string,
    showDimensions: boolean,
    {precomputedFeatures, imageAltText, align = 'center', hideFileData}: ImagePreviewOptions = {},
  ): Promise<HTMLElement | null> {
    const currentSource = precomputedFeatures?.currentSrc;
    // The original address wins if it is an image itself. Otherwise the browser's choice counts:
    // for the address of a page with a.svg as its current source, the card shows a.svg, and a
    // click opens that.
    const url = [originalImageURL, currentSource].find(url => url && imageResource(url));
    const resource = url && imageResource(url);
    if (!resource) {
      return null;
    }
    const image = document.createElement('img');
    if (imageAltText) {
      image.alt = imageAltText;
    }
    if (!(await load(image, resource))) {
      return null;
    }

    const element = document.createElement('div');
    const shadowRoot = createShadowRootWithCoreStyles(element, {cssFile: styles});
    const table = shadowRoot.createChild('table', 'image-preview-container');
    const openImage = () => InspectorFrontendHostInstance.openInNewTab(url);

    const imageCell = table.createChild('tr').createChild('td', 'image-container');
    imageCell.colSpan = 2;
    const frame = imageCell.createChild('div', align);
    Tooltip.install(frame, resource.displayName);
    frame.append(image);
    frame.addEventListener('click', openImage);

    // Returns the description cell, so that the caller can put more into it, as the source row
    // does with its link.
    const addRow = (title: string, description: string): HTMLElement => {
      const row = table.createChild('tr');
      row.createChild('td', `title ${align}`).textContent = title;
      const cell = row.createChild('td', 'description');
      cell.textContent = description;
      return cell;
    };
    if (showDimensions) {
      // Known only after loading; before it both would be 0.
      const {naturalWidth, naturalHeight} = image;
      const {renderedWidth = naturalWidth, renderedHeight = naturalHeight} = precomputedFeatures ?? {};
      const size = (width: number, height: number) => i18nString(UIStrings.sizeInPixels, {PH1: width, PH2: height});
      addRow(i18nString(UIStrings.renderedSize), size(renderedWidth, renderedHeight));
      addRow(i18nString(UIStrings.renderedAspectRatio), aspectRatio(renderedWidth, renderedHeight));
      // An image drawn at its own size needs no second pair of rows. One of 40 × 20 drawn as 20 ×
      // 20 gets them, with 40 × 20 and 2∶1.
      if (renderedWidth !== naturalWidth || renderedHeight !== naturalHeight) {
        addRow(i18nString(UIStrings.intrinsicSize), size(naturalWidth, naturalHeight));
        addRow(i18nString(UIStrings.intrinsicAspectRatio), aspectRatio(naturalWidth, naturalHeight));
      }
    }
    if (!hideFileData) {
      const fileSize = sizeOf(resource);
      // A size of 0 leaves the description empty, but the row stays.
      addRow(i18nString(UIStrings.fileSize), fileSize > 0 ? bytesToString(fileSize) : '');
      const source = addRow(i18nString(UIStrings.currentSource), '');
      source.classList.add('description-link');
      const link = source.createChild('span', 'source-link');
      link.textContent = trimMiddle(url, MAX_SOURCE_LENGTH);
      link.addEventListener('click', openImage);
    }
    return element;
  }

  static async loadDimensionsForNode(node: ImageNode): Promise<PrecomputedFeatures | undefined> {
    // Compared in lower case, so that IMG counts too. For other elements no object is resolved.
    if (node.nodeName().toLowerCase() !== 'img') {
      return undefined;
    }
    const object = await node.resolveToObject('');
    // Takes what it needs from the element it is called on, uses nothing from around it and
    // returns plain data. Here width and height are the drawn size, unlike naturalWidth and
    // naturalHeight.
    const features = await object?.callFunctionJSON(function (this: unknown): PrecomputedFeatures {
      const {width, height, currentSrc} = this as HTMLImageElement;
      return {renderedWidth: width, renderedHeight: height, currentSrc};
    });
    // Waits for the answer, because the call needs the object.
    object?.release();
    return features ?? undefined;
  }

  static defaultAltTextForImageURL(url: string): string {
    // An address that can't be parsed, such as "nowhere", has no display name and reads "Image
    // from unknown source".
    const name = ParsedURL.fromString(url)?.displayName ?? i18nString(UIStrings.unknownSource);
    return i18nString(UIStrings.imageFromS, {PH1: name});
  }
}

function imageResource(url: string): Resource | null {
  // The resource's type decides, not its content: a document that consists of an SVG is no image
  // here.
  const resource = resourceForURL(url);
  return resource?.resourceType() === resourceTypes.Image ? resource : null;
}

async function load(image: HTMLImageElement, resource: Resource): Promise<boolean> {
  // Listens before the source is set, so that neither event can be missed. The first one settles
  // the promise.
  const loaded = new Promise<boolean>(resolve => {
    image.addEventListener('load', () => resolve(true));
    image.addEventListener('error', () => resolve(false));
  });
  await resource.populateImageSource(image);
  // A resource without content provides no source, so neither "load" nor "error" would be sent.
  return image.hasAttribute('src') && loaded;
}

/** In bytes; of an image within a data URL, that of its decoded text. */
function sizeOf(resource: Resource): number {
  // Used when no size is recorded. Four base64 characters hold three bytes and the padding holds
  // none: "QQ==" leaves 2 characters, 2 * 3 / 4 is 1.5, rounded down to 1 byte.
  const base64 = resource.content ?? resource.url.split('base64,')[1] ?? '';
  return resource.contentSize() ?? Math.floor((base64.replace(/=+$/, '').length * 3) / 4);
}
