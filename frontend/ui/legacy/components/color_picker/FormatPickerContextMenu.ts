/*
 * Opens a menu that lists one colour converted to other formats and passes the chosen conversion
 * to a callback. The conversions are made when the menu is built, so an item's label and the value
 * it hands over come from the same object. The promise from show() settles after the menu has
 * closed, whether or not something was chosen.
 */
import {COLOR_SPACES, type ColorFormat, type ColorValue, LEGACY_FORMATS} from '#core/common/color/ColorFormat.ts';
import {Legacy, Nickname, ShortHex} from '#core/common/color/ColorValues.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ContextMenu, type ContextMenuSection, type MenuItemOptions} from '#ui/legacy/menus/ContextMenu.ts';

const UIStrings = {
  /** @example {rgb(300 0 0)} PH1 */
  colorClippedTooltipText: "This color was clipped to match the format's gamut. The actual result was {PH1}",
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/color_picker/FormatPickerContextMenu', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const LEGACY: readonly ColorFormat[] = [...LEGACY_FORMATS, 'hsl', 'hwb'];
const WIDE: readonly ColorFormat[] = ['lch', 'oklch', 'lab', 'oklab'];

/** Offers a colour in all other formats. */
export class FormatPickerContextMenu {
  readonly #color: ColorValue;

  constructor(color: ColorValue) {
    this.#color = color;
  }

  /** Resolves when the menu has closed. */
  async show(event: Event, onSelect: (color: ColorValue) => void): Promise<void> {
    const color = this.#color;
    const closed = Promise.withResolvers<void>();
    const menu = new ContextMenu(event, {useSoftMenu: true, onSoftMenuClosed: closed.resolve});
    const legacy = menu.section('legacy');
    const wide = menu.section('wide');
    const spaces = menu.section('color-function').appendSubMenuItem('color()', false, 'color').section();
    // A null alpha means opaque, and so does an explicit 1.
    const isTranslucent = (color.alpha ?? 1) !== 1;

    const offer = (section: ContextMenuSection, converted: ColorValue | null): void => {
      // A legacy colour must carry an alpha exactly when the source is translucent. Without alpha
      // it would lose the transparency; with one, an opaque colour would be listed with a needless
      // alpha.
      if (!converted || (converted instanceof Legacy && (converted.alpha !== null) !== isTranslucent)) {
        return;
      }
      const options: MenuItemOptions = {jslogContext: 'color'};
      if (converted.isGamutClipped()) {
        const icon = new Icon();
        icon.data = {iconName: 'warning', color: 'var(--icon-default)', width: '16px', height: '16px'};
        options.additionalElement = icon;
        options.tooltip = i18nString(UIStrings.colorClippedTooltipText, {PH1: converted.getAsRawString() || 'none'});
        options.jslogContext = 'clipped-color';
      }
      section.appendItem(converted.asString(), () => onSelect(converted), options);
    };

    // Nicknames and short hex aren't among the formats looped over below, so they are offered
    // apart. A colour without a nickname yields null, which offer() drops.
    if (!(color instanceof Nickname)) {
      offer(legacy, color.asLegacyColor().nickname());
    }
    if (!(color instanceof ShortHex)) {
      offer(legacy, color.as(isTranslucent ? 'hexa' : 'hex').shortHex());
    }
    // The lists name these two without the alpha suffix. A colour in "hsla" must therefore be
    // compared as "hsl", or its own format would be offered again.
    const ownFormat = color.format().replace(/^(hsl|hwb)a$/, '$1');
    for (const [section, formats] of [
      [legacy, LEGACY],
      [wide, WIDE],
      [spaces, COLOR_SPACES],
    ] as const) {
      for (const format of formats) {
        if (format !== ownFormat) {
          offer(section, color.as(format));
        }
      }
    }
    await menu.show();
    await closed.promise;
  }
}
