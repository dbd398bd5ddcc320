// biome-ignore-all lint/performance/noBarrelFile: used as one name, `Color.parse('red')`
export {
  approachColorValue,
  desiredLuminance,
  findFgColorForContrast,
  findFgColorForContrastAPCA,
} from './ColorContrast.ts';
export {type ColorFormat, type ColorSpace, type ColorValue, getFormat, type LegacyFormat} from './ColorFormat.ts';
export {hsl2rgb, hsva2rgba, rgb2hsv} from './ColorFormulas.ts';
export {Generator} from './ColorGenerator.ts';
export {Nicknames} from './ColorNames.ts';
export {IsolationModeHighlight, PageHighlight, SourceOrderHighlight} from './ColorPalettes.ts';
export {ColorMixRegex, parse, Regex} from './ColorParser.ts';
export {parseHueNumeric} from './ColorSyntax.ts';
export {ColorFunction, HSL, HWB, Lab, LCH, Legacy, Nickname, Oklab, Oklch, ShortHex} from './ColorValues.ts';
