/*
 * Lists the fonts used to draw the selected node, with the origin and glyph count of each. Changes
 * to the CSS model or the computed style trigger an update, which fetches the fonts again and
 * rebuilds the whole list.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ComputedStyleModel} from '#panels/elements/ComputedStyleModel.ts';
import {ElementsSidebarPane} from '#panels/elements/ElementsSidebarPane.ts';
import styles from './platformFontsWidget.css?inline';

const UIStrings = {
  renderedFonts: 'Rendered Fonts',
  familyName: 'Family name',
  postScriptName: 'PostScript name',
  fontOrigin: 'Font origin',
  networkResource: 'Network resource',
  localFile: 'Local file',
  dGlyphs: '{n, plural, =1 {(# glyph)} other {(# glyphs)}}',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/computed/PlatformFontsWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The fonts that the text of the selected node is really drawn with. */
export class PlatformFontsWidget extends ElementsSidebarPane {
  readonly #title = this.contentElement.createChild('div', 'title hidden');
  readonly #list = this.contentElement.createChild('div', 'stats-section');

  constructor(model: ComputedStyleModel) {
    super(model);
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('platform-fonts');
    this.#title.textContent = i18nString(UIStrings.renderedFonts);
    this.update();
  }

  override onCSSModelChanged(): void {
    this.update();
  }

  override onComputedStyleChanged(): void {
    this.update();
  }

  override async doUpdate(): Promise<void> {
    const node = this.node();
    // No node, no CSS model and no answer all end in an empty list, which hides the title.
    const fonts = (node && (await this.cssModel()?.getPlatformFonts(node.id))) ?? [];
    // Checked after the wait, since another node may be selected by now. The list is cleared and
    // refilled below without a further wait, so overlapping updates can't mix their entries.
    if (node !== this.node() || this.staysShown()) {
      return;
    }
    this.#title.classList.toggle('hidden', fonts.length === 0);
    this.#list.replaceChildren();
    // Puts the font with the most glyphs first, 120 before 3. `toSorted` leaves the fetched array
    // as it was.
    for (const {familyName, postScriptName, isCustomFont, glyphCount} of fonts.toSorted(
      (a, b) => b.glyphCount - a.glyphCount,
    )) {
      const item = this.#list.createChild('div', 'font-stats-item');
      // Takes an untranslated label and returns the line, so that the glyph count can be added to
      // the origin.
      const addLine = (label: string, value: string): HTMLElement => {
        const line = item.createChild('div');
        line.createChild('span', 'font-property-name').textContent = `${i18nString(label)}: `;
        line.append(value);
        return line;
      };
      addLine(UIStrings.familyName, familyName);
      addLine(UIStrings.postScriptName, postScriptName);
      const origin = addLine(
        UIStrings.fontOrigin,
        i18nString(isCustomFont ? UIStrings.networkResource : UIStrings.localFile),
      );
      origin.createChild('span', 'font-usage').textContent = i18nString(UIStrings.dGlyphs, {n: glyphCount});
    }
  }
}
