/*
 * Ties the colour swatch of a declaration to a colour picker that edits it. A click runs
 * showPopover(), which either closes an open popover or loads the picker, fills it with the
 * current colour and a palette of variables, and passes picked colours back to the swatch. The
 * #spectrum field is set just while the picker is open, and the change listener and
 * toggleEyeDropper() go by it.
 */
import * as Color from '#core/common/color/Color.ts';
import {ContrastInfo} from '#core/common/color/ContrastInfo.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import type {StylePropertyTreeElement} from '#panels/elements/styles/StylePropertyTreeElement.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {Palette} from '#ui/legacy/components/color_picker/Palette.ts';
import type {Spectrum} from '#ui/legacy/components/color_picker/Spectrum.ts';
import type {ColorSwatch} from '#ui/legacy/components/inline_editor/ColorSwatch.ts';
import {SwatchType} from './RendererHost.ts';
import {closeOpenPopover, showDeclarationEditor} from './swatchPopovers.ts';

/** Opens the colour picker for a swatch of a declaration. While the picker is open it is a flavor of the UI context. */
export class ColorSwatchPopoverIcon {
  readonly #row: StylePropertyTreeElement;
  readonly #swatch: ColorSwatch;
  #spectrum: Spectrum | null = null;

  constructor(row: StylePropertyTreeElement, swatch: ColorSwatch) {
    this.#row = row;
    this.#swatch = swatch;
    swatch.addEventListener('swatchclick', () => {
      userMetrics.swatchActivated(SwatchType.COLOR);
      void this.showPopover();
    });
  }

  generateCSSVariablesPalette(): Palette {
    const matchedStyles = this.#row.matchedStyles();
    const {ownerStyle, name: ownName} = this.#row.property;
    const palette: Palette = {
      title: 'CSS Variables',
      mutable: false,
      matchUserFormat: true,
      colors: [],
      colorNames: [],
    };
    // `colors` and `colorNames` must stay parallel. The declaration's own name is left out, as a
    // variable that refers to itself is invalid: when editing --a, with --b: blue and --c: 4px,
    // only blue and --b are added.
    for (const name of matchedStyles.availableCSSVariables(ownerStyle)) {
      const value = name !== ownName && matchedStyles.computeCSSVariable(ownerStyle, name)?.value;
      if (value && Color.parse(value)) {
        palette.colors.push(value);
        palette.colorNames.push(name);
      }
    }
    return palette;
  }

  async showPopover(): Promise<void> {
    const color = this.#swatch.getColor();
    // Runs before the check of the colour, so a click closes an open popover even if the swatch
    // has no colour.
    if (closeOpenPopover(this.#row) || !color) {
      return;
    }
    const [{Spectrum}, contrastInfo] = await Promise.all([
      import('#ui/legacy/components/color_picker/Spectrum.ts'),
      this.#loadContrastInfo(),
    ]);
    // During the loading, the row may have been drawn anew or a second call may have opened its
    // picker first.
    if (!this.#swatch.isConnected || this.#spectrum) {
      return;
    }
    const spectrum = (this.#spectrum = new Spectrum(contrastInfo));
    // The colour and the palette are set before the listeners are added, so that filling the
    // picker cannot change the declaration.
    spectrum.setColor(color);
    spectrum.addPalette(this.generateCSSVariablesPalette());
    spectrum.addEventListener('SizeChanged', () => this.#row.parentPane().swatchPopoverHelper().reposition());
    spectrum.addEventListener('ColorChanged', ({data}) => {
      const picked = Color.parse(data);
      const name = spectrum.colorName();
      // Ignores text that is no colour, and events that arrive after this picker has closed. A
      // colour picked from the palette is written as a reference, such as var(--b), and not as its
      // value.
      if (picked && this.#spectrum === spectrum) {
        this.#swatch.setColorText(picked, name?.startsWith('--') ? `var(${name})` : data);
      }
    });
    showDeclarationEditor(this.#row, spectrum, this.#swatch, () => {
      this.#spectrum = null;
      Context.instance().setFlavor(ColorSwatchPopoverIcon, null);
    });
    Context.instance().setFlavor(ColorSwatchPopoverIcon, this);
  }

  async toggleEyeDropper(): Promise<void> {
    // Without an open picker, the optional chaining skips the whole call, its argument included.
    await this.#spectrum?.toggleColorPicker(!this.#spectrum.isEyeDropperOn());
  }

  async #loadContrastInfo(): Promise<ContrastInfo | null> {
    const node = this.#row.node();
    // Contrast is about text on its background, so only `color` gets this information, and only
    // where there is a node to ask about.
    if (this.#row.property.name !== 'color' || !node) {
      return null;
    }
    return new ContrastInfo(await node.domModel().cssModel().getBackgroundColors(node.id));
  }
}
