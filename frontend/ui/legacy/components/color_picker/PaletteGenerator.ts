import * as Color from '#core/common/color/Color.ts';
import type {Quadruple} from '#core/common/color/ColorFormulas.ts';
import {CSSModel} from '#core/sdk/css/CSSModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {PAGE_COLORS_TITLE, type Palette} from './Palette.ts';

const MAX_COLORS = 24;
const GREY_SATURATION = 0.12;
/** A colour that is followed by ";" or "}" before any ":" or "{" lies in a declaration, not in a selector. */
const COLOR_IN_DECLARATION =
  /(?:(?:rgb|hsl|hwb)a?\([^)]+\)|#(?:[0-9a-f]{8}|[0-9a-f]{6}|[0-9a-f]{3,4})\b)(?=[^:;{}]*[;}])/g;

/** The most used colours of these style sheets, ordered by hue with the greys last. */
export function mostUsedColors(sheetTexts: readonly string[]): string[] {
  const counts = new Map<string, number>();
  for (const text of sheetTexts) {
    for (const [color] of text.toLowerCase().matchAll(COLOR_IN_DECLARATION)) {
      counts.set(color, (counts.get(color) ?? 0) + 1);
    }
  }
  const kept: Array<{text: string; hsva: Quadruple}> = [];
  for (const [text] of [...counts].sort((a, b) => b[1] - a[1])) {
    const color = Color.parse(text);
    if (color && kept.push({text, hsva: color.as('hsl').hsva()}) === MAX_COLORS) {
      break;
    }
  }
  return kept.sort((a, b) => compareByHue(a.hsva, b.hsva)).map(({text}) => text);
}

function compareByHue([hueA, satA, valueA, alphaA]: Quadruple, [hueB, satB, valueB, alphaB]: Quadruple): number {
  const isGreyA = satA < GREY_SATURATION;
  if (isGreyA !== satB < GREY_SATURATION) {
    return isGreyA ? 1 : -1;
  }
  if (isGreyA) {
    return valueB * alphaB - valueA * alphaA;
  }
  return hueA === hueB ? satB * alphaB - satA * alphaA : ((hueB + 0.94) % 1) - ((hueA + 0.94) % 1);
}

/** Builds the palette of the page from the style sheets of all targets. */
export class PaletteGenerator {
  constructor(callback: (palette: Palette) => void) {
    const headers = TargetManager.instance()
      .models(CSSModel)
      .flatMap(model => model.allStyleSheets());
    const texts = headers.map(async header => {
      try {
        return (await header.cssModel().getStyleSheetText(header.id)) ?? '';
      } catch (error) {
        console.error(error);
        return '';
      }
    });
    void Promise.all(texts).then(all =>
      callback({title: PAGE_COLORS_TITLE, colors: mostUsedColors(all), colorNames: [], mutable: false}),
    );
  }
}
