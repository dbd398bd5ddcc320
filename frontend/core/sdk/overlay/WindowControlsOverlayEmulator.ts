import {ParsedURL} from '#core/common/ParsedURL.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from '#core/sdk/css/CSSModel.ts';

/** In CSS pixels. `width` is what the window's own buttons take from the title bar. */
const TITLE_BAR_AREAS: Record<string, Protocol.DOM.Rect | undefined> = {
  windows: {x: 0, y: 0, width: 230, height: 32},
  mac: {x: 80, y: 0, width: 180, height: 38},
  linux: {x: 0, y: 0, width: 200, height: 36},
};

/** Makes a page lay itself out as an installed app that draws into its title bar, by rewriting its style sheet. */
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

  /** Reads the first style sheet of the page's origin; false when there is none to rewrite. */
  async initializeStyleSheetText(url: string): Promise<boolean> {
    // After a reload the address is the same, but the sheet has another id.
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

/** In a browser tab the title bar's variables are undefined, so their fallbacks are what the page uses. */
function withTitleBarArea(text: string, area: Protocol.DOM.Rect): string {
  return text.replace(/: env\(titlebar-area-(x|y|width|height)(?:,[^)]*)?\);/g, (_, side: keyof Protocol.DOM.Rect) => {
    const fallback = side === 'width' ? `calc(100% - ${area.width}px)` : `${area[side]}px`;
    return `: env(titlebar-area-${side}, ${fallback});`;
  });
}
