import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from '#core/sdk/css/CSSModel.ts';

/** In CSS pixels. `width` is the part of the title bar that the window's buttons occupy. */
const TITLE_BAR_AREAS: Record<string, Protocol.DOM.Rect | undefined> = {
  windows: {x: 0, y: 0, width: 230, height: 32},
  mac: {x: 80, y: 0, width: 180, height: 38},
  linux: {x: 0, y: 0, width: 200, height: 36},
};

/**
 * Makes a page use the layout of an installed app that draws into its title bar. For this it rewrites the page's style
 * sheet.
 */
export class WindowControlsOverlayEmulator {
  readonly config: Protocol.Overlay.WindowControlsOverlayConfig = {
    showCSS: false,
    selectedPlatform: 'Windows',
    themeColor: '#ffffff',
  };
  readonly #cssModel: CSSModel;
  #sheet: {url: string; id: string; text: string} | null = null;

  constructor(cssModel: CSSModel) {
    this.#cssModel = cssModel;
  }

  /** Reads the first style sheet of the page's origin. Returns false if there is none. */
  async initializeStyleSheetText(url: string): Promise<boolean> {
    // After a reload the URL is the same, but the sheet has a new id.
    if (this.#sheet?.url === url && this.#cssModel.styleSheetHeaderForId(this.#sheet.id)) {
      return true;
    }
    const origin = ParsedURL.extractOrigin(url);
    const header = this.#cssModel.styleSheetHeaders().find(({sourceURL}) => origin && sourceURL.includes(origin));
    const [id] = header ? this.#cssModel.getStyleSheetIdsForURL(header.sourceURL) : [];
    const text = id && (await this.#cssModel.getStyleSheetText(id));
    if (text) {
      this.#sheet = {url, id, text};
    }
    return Boolean(text);
  }

  async toggleEmulatedStyle(show: boolean): Promise<void> {
    if (!this.#sheet) {
      return;
    }
    const area = TITLE_BAR_AREAS[this.config.selectedPlatform.toLowerCase()];
    const text = show ? area && withTitleBarArea(this.#sheet.text, area) : this.#sheet.text;
    if (text) {
      await this.#cssModel.setStyleSheetText(this.#sheet.id, text, false);
    }
  }
}

/** In a browser tab, the variables for the title bar are undefined, so the page uses their fallbacks. */
function withTitleBarArea(text: string, area: Protocol.DOM.Rect): string {
  return text.replace(/: env\(titlebar-area-(x|y|width|height)(?:,[^)]*)?\);/g, (_, side: keyof Protocol.DOM.Rect) => {
    const fallback = side === 'width' ? `calc(100% - ${area.width}px)` : `${area[side]}px`;
    return `: env(titlebar-area-${side}, ${fallback});`;
  });
}
