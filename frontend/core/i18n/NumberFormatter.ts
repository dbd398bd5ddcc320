import {RorEzuvuLocale} from './RorEzuvuLocale.ts';

const NO_BREAK_SPACE = '\u00a0';

export interface NumberFormatter {
  /** Number and unit always have a no-break space between them. */
  format(value: number): string;
  formatToParts(value: number): Intl.NumberFormatPart[];
}

/** May be called before the locale is chosen: the formatter is made at its first use, and kept. */
export function defineFormatter(options: Intl.NumberFormatOptions): NumberFormatter {
  let formatter: Intl.NumberFormat | undefined;
  const formatToParts = (value: number): Intl.NumberFormatPart[] => {
    const {locale} = RorEzuvuLocale.instance();
    // Chinese has "ms", but "秒", for the narrow units. Both are symbols here, as are those of bytes.
    const usesSymbol = locale === 'zh' && options.unit === 'second';
    formatter ??= new Intl.NumberFormat(usesSymbol ? 'en-US' : locale, options);
    return formatter.formatToParts(value);
  };
  return {formatToParts, format: value => joinWithSpace(formatToParts(value))};
}

function joinWithSpace(parts: Intl.NumberFormatPart[]): string {
  const texts = parts.map(({type, value}) => (type === 'literal' && value === ' ' ? NO_BREAK_SPACE : value));
  const hasSpace = parts.some(({type}, index) => type === 'literal' && texts[index] === NO_BREAK_SPACE);
  const unit = parts.findIndex(({type}) => type === 'unit');
  if (!hasSpace && unit !== -1) {
    texts.splice(unit === 0 ? 1 : unit, 0, NO_BREAK_SPACE);
  }
  return texts.join('');
}
