/*
 * Formats byte counts in the interface's locale, choosing the unit by size and the decimals by the
 * value within that unit. The formatters can be constants because `defineFormatter` asks for the
 * locale only at first use.
 */
import {defineFormatter} from './NumberFormatter.ts';

const defineByteFormatter = (unit: string, fractionDigits: number) =>
  defineFormatter({
    style: 'unit',
    unit,
    unitDisplay: 'narrow',
    minimumFractionDigits: fractionDigits,
    maximumFractionDigits: fractionDigits,
  });

const bytes = defineByteFormatter('byte', 0);
const kilobytesWithDecimal = defineByteFormatter('kilobyte', 1);
const kilobytes = defineByteFormatter('kilobyte', 0);
const megabytesWithDecimal = defineByteFormatter('megabyte', 1);
const megabytes = defineByteFormatter('megabyte', 0);

/** In steps of 1000: "999 B", "1.0 kB", "100 kB", "1.0 MB". */
export function bytesToString(count: number): string {
  if (count < 1000) {
    return bytes.format(count);
  }
  if (count < 1_000_000) {
    return formatBytesToKb(count);
  }
  const mega = count / 1_000_000;
  return (mega < 100 ? megabytesWithDecimal : megabytes).format(mega);
}

export function formatBytesToKb(count: number): string {
  // One decimal below 100, none from there on: 99,500 gives "99.5 kB" and 250,000 gives "250 kB".
  const kilo = count / 1000;
  return (kilo < 100 ? kilobytesWithDecimal : kilobytes).format(kilo);
}
