import type {ColorValue} from '#core/common/color/ColorFormat.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {ContrastIssue} from '#models/css_overview/OverviewData.ts';
import '#ui/components/icon_button/Icon.ts';
import {html} from '#ui/lit/lit.ts';

const UIStrings = {
  aa: 'AA',
  aaa: 'AAA',
  apca: 'APCA',
} as const;
const str_ = i18n.registerUIStrings('panels/css_overview/drawing', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A little darker than the swatch, so that it is visible on a background of the same colour. */
export function swatchBorder(color: ColorValue): string {
  const [hue, saturation, lightness] = color.as('hsl').canonicalHSLA();
  return `1px solid hsl(${hue}deg ${saturation}% ${Math.max(lightness - 15, 0)}%)`;
}

/** The style of a text in the colours of the issue. */
export function contrastStyle({textColor, backgroundColor}: ContrastIssue) {
  return {
    color: textColor.asString(),
    backgroundColor: backgroundColor.asString(),
    border: swatchBorder(backgroundColor),
  };
}

/** The contrast levels, each with a mark for passed or failed. */
export function thresholdMarks({thresholdsViolated}: ContrastIssue): unknown {
  const names = experiments.isEnabled('apca') ? (['apca'] as const) : (['aa', 'aaa'] as const);
  return names.map(name => {
    const look = thresholdsViolated[name]
      ? {iconName: 'clear', color: 'var(--icon-error)'}
      : {iconName: 'checkmark', color: 'var(--icon-checkmark-green)'};
    return html`<span class="threshold">${i18nString(UIStrings[name])}<rorezuvu-icon
      .data=${{...look, width: '14px', height: '14px'}}></rorezuvu-icon></span>`;
  });
}
