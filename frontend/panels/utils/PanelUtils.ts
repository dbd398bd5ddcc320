/*
 * Turns facts about requests, resource types and source files into small DOM elements, and offers
 * two helpers for copying CSS changes and flashing an element. For a request, the first condition
 * that applies decides: failure, blocked cookies, an override, and then the type. That type is
 * settled between the reported one and the one of the response, and is looked up in an ordered
 * table. Images get a preview that loads on its own and turns into the plain icon if it can't be
 * shown.
 */
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {dotOfUISourceCode, tooltipForUISourceCode} from '#panels/persistence/PersistenceUtils.ts';
import {isSnippetsUISourceCode} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import '#core/dom_extension/dom_extension.ts';
import {ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {LineDiff} from '#models/text_utils/TextDiff.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {FileSourceIcon} from '#ui/components/icon_button/FileSourceIcon.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';

const UIStrings = {
  requestContentHeadersOverridden: 'Both request content and headers are overridden',
  requestContentOverridden: 'Request content is overridden',
  requestHeadersOverridden: 'Request headers are overridden',
  thirdPartyPhaseout:
    'Cookies for this request are blocked either because of Vavezo flags or browser configuration. Learn more in the Issues panel.',
} as const;
const str_ = i18n.registerUIStrings('panels/utils/PanelUtils', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface IconData {
  /** A name of the icon registry. */
  iconName: string;
  /**
   * A CSS color, which fills the shape that the icon's mask leaves visible.
   */
  color: string;
}

const FAILED: IconData = {iconName: 'cross-circle-filled', color: 'var(--icon-error)'};
const WARNING: IconData = {iconName: 'warning-filled', color: 'var(--icon-warning)'};
const JSON_FILE: IconData = {iconName: 'file-json', color: 'var(--icon-file-script)'};

const {Manifest, Wasm, WebSocket, Media, Fetch, XHR} = resourceTypes;
/**
 * The first match wins, so order matters where a type meets several conditions. The last entry
 * accepts everything and must stay last, because the lookup counts on finding one. Entries without
 * a color get the default color.
 */
const TYPE_ICONS: ReadonlyArray<[isOfType: (type: ResourceType) => boolean, iconName: string, color?: string]> = [
  [type => type.isDocument(), 'file-document', 'var(--icon-file-document)'],
  [type => type.isImage(), 'file-image', 'var(--icon-file-image)'],
  [type => type.isFont(), 'file-font', 'var(--icon-file-font)'],
  [type => type.isScript(), 'file-script', 'var(--icon-file-script)'],
  [type => type.isStyleSheet(), 'file-stylesheet', 'var(--icon-file-styles)'],
  [type => type === Manifest, 'file-manifest'],
  [type => type === Wasm, 'file-wasm'],
  [type => type === WebSocket, 'file-websocket'],
  [type => type === Media, 'file-media', 'var(--icon-file-media)'],
  [type => type.isWebbundle(), 'bundle'],
  [type => type === Fetch || type === XHR, 'file-fetch-xhr'],
  [() => true, 'file-generic'],
];

/** What several panels draw alike. */
export class PanelUtils {
  /**
   * A request that was marked failed but has a status code is judged by that code: `failed` with
   * 200 is no failure by itself, while 404 is one even without the flag. Signed exchange, web
   * bundle and CORS errors count whatever the status is. Null gives false.
   */
  static isFailedNetworkRequest(request: NetworkRequest | null): boolean {
    return Boolean(
      request &&
        ((request.failed && !request.statusCode) ||
          request.statusCode >= 400 ||
          request.signedExchangeInfo()?.errors ||
          request.webBundleInfo()?.errorMessage ||
          request.webBundleInnerRequestInfo()?.errorMessage ||
          request.corsErrorStatus()),
    );
  }

  /**
   * Leaves out the class `icon`, which request icons get from their own helper.
   */
  static createIconElement(iconData: IconData, title: string): HTMLElement {
    const element = document.createElement('div');
    drawIcon(element, iconData, title);
    return element;
  }

  /** The icon for a request's type, or for its error or warning. */
  static getIconForNetworkRequest(request: NetworkRequest): HTMLElement {
    const type = request.resourceType();
    const icon = (iconData: IconData, title: string): HTMLElement => {
      const element = PanelUtils.createIconElement(iconData, title);
      element.classList.add('icon');
      return element;
    };
    // Checked before everything else, so that an error isn't hidden behind an override marker or a
    // type icon.
    if (PanelUtils.isFailedNetworkRequest(request)) {
      // A failed prefetch is shown as a warning, not as an error.
      return icon(type === resourceTypes.Prefetch ? WARNING : FAILED, type.title());
    }
    if (request.hasThirdPartyCookiePhaseoutIssue()) {
      return icon(WARNING, i18nString(UIStrings.thirdPartyPhaseout));
    }
    const hasOverriddenHeaders = request.hasOverriddenHeaders();
    if (hasOverriddenHeaders || request.hasOverriddenContent) {
      // At least one of the two overrides holds here, so without overridden content it must be the
      // headers.
      const text = !request.hasOverriddenContent
        ? UIStrings.requestHeadersOverridden
        : hasOverriddenHeaders
          ? UIStrings.requestContentHeadersOverridden
          : UIStrings.requestContentOverridden;
      // The tooltip belongs to the wrapper, and the icon inside carries the dot. The request's
      // type plays no part in this marker.
      const marker = document.createElement('div');
      marker.className = 'network-override-marker';
      marker.append(Icon.create('document', 'icon dot purple'));
      Tooltip.install(marker, i18nString(text));
      return marker;
    }
    // From here on two types are in play: the shown one picks the picture, and the reported one
    // stays the tooltip.
    const shownType = typeToShow(type, ResourceType.fromMimeType(request.mimeType));
    if (shownType === resourceTypes.Image) {
      return createImagePreview(request);
    }
    // The simplified type also covers JSON variants, so `application/vnd.api+json` gets the JSON
    // icon. Manifests are JSON too but keep their own icon, hence the exception below.
    const isJSON = ResourceType.simplifyContentType(request.mimeType) === 'application/json';
    const iconData = isJSON && type !== Manifest ? JSON_FILE : PanelUtils.iconDataForResourceType(shownType);
    return icon(iconData, type.title());
  }

  static iconDataForResourceType(resourceType: ResourceType): IconData {
    // The assertion holds because the last table entry matches any type. The default color applies
    // only where an entry has none.
    const [, iconName, color = 'var(--icon-default)'] = TYPE_ICONS.find(([isOfType]) => isOfType(resourceType))!;
    return {iconName, color};
  }

  static getIconForSourceFile(uiSourceCode: UISourceCode, size?: {width: number; height: number}): FileSourceIcon {
    // Used just to tell snippets from documents; content type, dot and tooltip come from the
    // source code that was passed in. Without a file of its own, the source code stands for
    // itself.
    const ownFile = PersistenceImpl.instance().fileSystem(uiSourceCode) ?? uiSourceCode;
    const dot = dotOfUISourceCode(uiSourceCode);
    const icon = new FileSourceIcon(isSnippetsUISourceCode(ownFile) ? 'snippet' : 'document');
    // Spreading an undefined size adds nothing, so the icon then keeps its own dimensions.
    icon.data = {
      contentType: uiSourceCode.contentType().name(),
      hasDotBadge: dot !== null,
      isDotPurple: dot === 'purple',
      ...size,
    };
    const tooltip = tooltipForUISourceCode(uiSourceCode);
    if (tooltip) {
      icon.title = tooltip;
    }
    return icon;
  }

  /** The changed declarations of a style sheet as one that can be copied; empty when nothing changed. */
  static async formatCSSChangesFromDiff(diff: LineDiff): Promise<string> {
    // Imported on the first call, so that the formatter code isn't loaded along with every user of
    // these helpers.
    return (await import('./formatCSSChanges.ts')).formatCSSChangesFromDiff(diff);
  }

  /** Draws the eye to the element by a short yellow flash. */
  static highlightElement(element: HTMLElement): void {
    // With `nearest`, an element that is already fully in view doesn't move.
    element.scrollIntoView({block: 'nearest'});
    // Nothing is written to the element's style, so its own background is back when the animation
    // ends. The easing applies to the whole run and is fast at first, so the peak at offset 0.1
    // comes well before 200 ms.
    element.animate(
      [
        {offset: 0, backgroundColor: 'rgba(255, 255, 0, 0.2)'},
        {offset: 0.1, backgroundColor: 'rgba(255, 255, 0, 0.7)'},
        {offset: 1, backgroundColor: 'transparent'},
      ],
      {duration: 2000, easing: 'cubic-bezier(0, 0, 0.2, 1)'},
    );
  }
}

/**
 * The icon is a mask over a colored background, which lets one image appear in any color. Works on
 * a new element as well as on a preview container that already exists.
 */
function drawIcon(element: HTMLElement, {iconName, color}: IconData, title: string): void {
  Tooltip.install(element, title);
  element.style.mask = `var(--image-file-${iconName}) center / 99% no-repeat`;
  element.style.backgroundColor = color;
}

/** Apps rarely report the type of a request, so the response's type is used. */
function typeToShow(type: ResourceType, responseType: ResourceType): ResourceType {
  const {Image, Other, Script} = resourceTypes;
  // An image response always wins, a Fetch takes any known response type, and Other gives way to a
  // script or an image. So Fetch with `text/css` becomes a style sheet, while XHR with `text/css`
  // stays XHR. A response of type Other never replaces anything.
  const tellsMore =
    responseType !== Other && (type === Fetch || responseType === Image || (type === Other && responseType === Script));
  return tellsMore ? responseType : type;
}

/** The image itself; one that can't be shown has the icon of its type. */
function createImagePreview(request: NetworkRequest): HTMLElement {
  const title = request.resourceType().title();
  const container = document.createElement('div');
  container.className = 'image icon';
  const image = container.createChild('img', 'image-network-icon-preview');
  image.alt = title;
  // Turns the container itself into the icon, because the caller already holds it and may have put
  // it into the page.
  const showIcon = (): void => {
    image.remove();
    container.classList.remove('image');
    drawIcon(container, PanelUtils.iconDataForResourceType(resourceTypes.Image), title);
  };
  // Registered before the source is set, so that an early error isn't missed.
  image.addEventListener('error', showIcon);
  void request.populateImageSource(image).then(() => {
    // An image that was given no source fires no error event, so this case needs its own check.
    if (!image.hasAttribute('src')) {
      showIcon();
    }
  });
  // Returned at once, while the image may still be loading.
  return container;
}
