/*
 * Recognises CSS colour text and hands its parts to the class that can hold it. parse tries
 * hexadecimal digits and names first, then functions, whose arguments are mostly cut up by
 * splitArguments before a fromSpec reads them. Matching uses a lower-case copy, while the text in
 * its own spelling goes along as the authored text.
 */
import type {ColorValue} from './ColorFormat.ts';
import {splitArguments} from './ColorSyntax.ts';
import {ColorFunction, HSL, HWB, Lab, LCH, Legacy, Nickname, Oklab, Oklch} from './ColorValues.ts';

/** Finds what may be a colour in a text: functions, hexadecimal digits, and words. */
export const Regex =
  /((?:rgba?|hsla?|hwba?|lab|lch|oklab|oklch|color)\([^)]+\)|#[0-9a-fA-F]{8}|#[0-9a-fA-F]{6}|#[0-9a-fA-F]{3,4}|\b[a-zA-Z]+\b(?!-))/g;
/**
 * The g flag makes exec and test continue from lastIndex on this shared object.
 */
export const ColorMixRegex = /color-mix\(.*,\s*(?<firstColor>.+)\s*,\s*(?<secondColor>.+)\s*\)/g;

const COLOR_FUNCTION = /^\s*(?:(rgba?|hsla?|hwba?|lch|oklch|lab|oklab|color)\((.*)\))\s*$/;

/** Reads any colour of CSS. Null for what is none. */
export function parse(text: string): ColorValue | null {
  const lower = text.toLowerCase();
  // Five or seven digits fit neither branch and end as null below.
  const simple = /^(?:#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})|(\w+))$/.exec(lower);
  if (simple) {
    const [, digits, name] = simple;
    return digits ? Legacy.fromHex(digits, text) : Nickname.fromName(name, text);
  }
  const match = COLOR_FUNCTION.exec(lower);
  if (!match) {
    return null;
  }
  const [, name, argumentText] = match;
  if (name === 'color') {
    return ColorFunction.fromSpec(text, argumentText);
  }
  // Only rgb and hsl may have commas. With them, hsl(120, 50, 50) is refused below, while hsl(120
  // 50 50) is read.
  const parts = splitArguments(argumentText, /^(rgb|hsl)/.test(name));
  // Between commas, the sign of a percentage is required.
  const lacksSign = /^hsla?\(.*,/.test(lower.trim()) && !parts?.slice(1, 3).every(part => part.endsWith('%'));
  if (!parts || lacksSign) {
    return null;
  }
  switch (name) {
    case 'rgb':
    case 'rgba':
      return Legacy.fromRGBAFunction(parts[0], parts[1], parts[2], parts[3], text);
    case 'hsl':
    case 'hsla':
      return HSL.fromSpec(parts, text);
    case 'hwb':
    case 'hwba':
      return HWB.fromSpec(parts, text);
    case 'lch':
      return LCH.fromSpec(parts, text);
    case 'oklch':
      return Oklch.fromSpec(parts, text);
    case 'lab':
      return Lab.fromSpec(parts, text);
    default:
      return Oklab.fromSpec(parts, text);
  }
}
