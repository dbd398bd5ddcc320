/*
 * Shows fixed lines of letters and digits in a received font, scaled to the view. The first
 * showing declares the font under a name of its own, builds the sample with a second copy for
 * measuring, and then waits for the data. Sizing measures the copy at a fixed font size and scales
 * the sample by the room there is. It runs at each showing, at each resize and once the font has
 * loaded. The declaration stays in the page only while the view is shown.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {type ContentProvider, contentAsDataURL} from '#models/text_utils/ContentProvider.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {type ToolbarItem, ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './fontView.css?inline';

const UIStrings = {
  font: 'Font',
  /** @example {https://shop.test/icons.woff2} PH1 */
  previewOfFontFromS: 'Preview of font from {PH1}',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/FontView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const SAMPLE = ['ABCDEFGHIJKLM', 'NOPQRSTUVWXYZ', 'abcdefghijklm', 'nopqrstuvwxyz', '1234567890'];
const MEASURING_SIZE = 50;

/**
 * Declarations in the page's head hold for the whole page, so each view needs a family name that
 * no other view uses.
 */
let fontId = 0;

/** A sample of a font, as large as fits. */
export class FontView extends SimpleView {
  readonly #url: string;
  readonly #contentProvider: ContentProvider;
  readonly #mimeTypeLabel: ToolbarText;
  #fontPreviewElement: HTMLElement | null = null;
  #dummyElement: HTMLElement | null = null;
  /** In the page's head: shadow trees, which views lie in, cannot declare fonts. */
  #fontStyleElement: HTMLStyleElement | null = null;
  /**
   * Set while onResize() sizes the sample, so that a resize reported from within returns at once.
   */
  #inResize = false;

  constructor(mimeType: string, contentProvider: ContentProvider) {
    super(i18nString(UIStrings.font), false, 'font');
    this.registerRequiredCSS(styles);
    this.element.classList.add('font-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('font-view')}`);
    this.#url = contentProvider.contentURL();
    ARIAUtils.setLabel(this.element, i18nString(UIStrings.previewOfFontFromS, {PH1: this.#url}));
    this.#contentProvider = contentProvider;
    this.#mimeTypeLabel = new ToolbarText(mimeType);
  }

  override async toolbarItems(): Promise<ToolbarItem[]> {
    return [this.#mimeTypeLabel];
  }

  override wasShown(): void {
    super.wasShown();
    // The style element exists from the first showing on, so it also tells that the content has
    // been made. Later showings only put it back.
    if (this.#fontStyleElement) {
      document.head.append(this.#fontStyleElement);
    } else {
      void this.#createContent();
    }
    // At the first showing, #createContent() has already run up to its first await, so the sample
    // and its copy exist here.
    this.updateFontPreviewSize();
  }

  override willHide(): void {
    super.willHide();
    this.#fontStyleElement?.remove();
  }

  override onResize(): void {
    if (this.#inResize) {
      return;
    }
    this.#inResize = true;
    try {
      this.updateFontPreviewSize();
    } finally {
      this.#inResize = false;
    }
  }

  async #createContent(): Promise<void> {
    const fontFamily = `font-preview-${++fontId}`;
    const style = document.createElement('style');
    this.#fontStyleElement = style;
    document.head.append(style);

    const sample = document.createElement('div');
    for (const [index, line] of SAMPLE.entries()) {
      sample.append(...(index ? [document.createElement('br')] : []), line);
    }
    sample.style.fontFamily = fontFamily;
    sample.style.visibility = 'hidden';
    ARIAUtils.setHidden(sample, true);
    // Cloned after the family and the visibility are set, so the copy uses the same font and stays
    // invisible while it is measured.
    this.#dummyElement = sample.cloneNode(true) as HTMLElement;
    this.#dummyElement.className = 'font-view-measure';
    this.#dummyElement.style.fontSize = `${MEASURING_SIZE}px`;
    sample.className = 'font-view-sample';
    this.#fontPreviewElement = sample;
    this.element.append(sample);

    const source = await this.#source();
    // The family must be the one set on the sample, which takes on the font through this rule.
    style.textContent = `@font-face { font-family: "${fontFamily}"; src: url(${quote(source)}); }`;
    // Before that, the sample would be measured in another font.
    await document.fonts.load(`${MEASURING_SIZE}px "${fontFamily}"`, SAMPLE[0]).catch(() => {});
    this.updateFontPreviewSize();
  }

  /**
   * Prefers the data already received, as a data URL. The font's own URL serves if the content is
   * an error or no data URL can be made.
   */
  async #source(): Promise<string> {
    const content = await this.#contentProvider.requestContentData();
    if (ContentData.isError(content)) {
      return this.#url;
    }
    const {createdFromBase64, mimeType} = content;
    const data = createdFromBase64 ? content.base64 : content.text;
    return contentAsDataURL(data, mimeType, createdFromBase64, null, false) ?? this.#url;
  }

  #measure(): {width: number; height: number} {
    if (!this.#dummyElement) {
      throw new Error('No font preview loaded');
    }
    // Only an element in the page has a size. Reading the offsets makes the browser lay it out at
    // once, so it can be removed right after.
    this.element.append(this.#dummyElement);
    const {offsetWidth: width, offsetHeight: height} = this.#dummyElement;
    this.#dummyElement.remove();
    return {width, height};
  }

  updateFontPreviewSize(): void {
    const preview = this.#fontPreviewElement;
    if (!preview || !this.isShowing()) {
      return;
    }
    preview.style.visibility = 'visible';
    const measured = this.#measure();
    const width = this.element.offsetWidth - 50;
    const height = this.element.offsetHeight - 30;
    // A sample or view without extent gives no usable scale, so the size is left to the style
    // sheet.
    if (!measured.width || !measured.height || !width || !height) {
      preview.style.removeProperty('font-size');
      return;
    }
    // The tighter direction decides. If the copy measures 400 by 300 and the room is 800 by 450,
    // the scales are 2 and 1.5, so the size becomes 75 − 2 = 73 pixels.
    const scale = Math.min(width / measured.width, height / measured.height);
    preview.style.fontSize = `${Math.floor(MEASURING_SIZE * scale) - 2}px`;
  }
}

/** Quotes the URL as a string of a style sheet, which the URL can't end. */
function quote(text: string): string {
  // A quotation mark becomes a backslash, 22 and a space. The space ends the escape; without it, a
  // hex digit that follows would be read as part of the code.
  return `"${text.replace(/["\\\n\r\f]/g, character => `\\${character.charCodeAt(0).toString(16)} `)}"`;
}
