/*
 * Turns the first text of a console call into tokens, and filters the CSS that such a call may
 * bring along. The function format works through the text from the left: specifiers take the next
 * value, while escape codes update a running state that is emitted as a complete style. Style
 * tokens from %c carry their CSS unchecked; updateStyle is the step that sorts out which
 * declarations may be used.
 */
import {isExactNumber} from '#core/platform/ExactNumber.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';

/** "style" holds CSS declarations, "generic" a value to open as an object, "optimal" one in its short form. */
export type FormatterToken =
  | {type: 'string'; value: string}
  | {type: 'style'; value: string}
  | {type: 'generic'; value: RemoteObject}
  | {type: 'optimal'; value: RemoteObject};

/**
 * Maps the name of a CSS property to its value; the priority is "important" or empty.
 */
export type StyleMap = Map<string, {value: string; priority: string}>;

/**
 * Has no "g" flag, so each search starts at the beginning of the remaining text. The first group
 * is the specifier, the second the escape codes; one of them is undefined.
 */
const SPECIFIER_OR_ESCAPE_SEQUENCE = /%([%_Oocsdfi])|\u001B\[([\d;]*)m/;

/** Splits the first text of a console call at its format specifiers. The returned `args` are the unused values. */
export function format(
  fmt: string,
  parameters: readonly RemoteObject[],
): {tokens: FormatterToken[]; args: RemoteObject[]} {
  const tokens: FormatterToken[] = [];
  const escapeState = new Map<string, string>();
  let used = 0;

  // Appends to the last token if that is text, so two text tokens never stand side by side.
  const addText = (text: string): void => {
    const last = tokens.at(-1);
    if (last?.type === 'string') {
      last.value += text;
    } else if (text) {
      tokens.push({type: 'string', value: text});
    }
  };

  /** Returns the text that replaces the specifier. It may contain specifiers itself. */
  const substitute = (specifier: string): string => {
    if (specifier === '%') {
      addText('%');
      return '';
    }
    // The caller has made sure that a value is left.
    const parameter = parameters[used++];
    switch (specifier) {
      case 's':
        return parameter.description ?? '';
      case 'c':
        tokens.push({type: 'style', value: parameter.description ?? ''});
        return '';
      case 'o':
        tokens.push({type: 'optimal', value: parameter});
        return '';
      case 'O':
        tokens.push({type: 'generic', value: parameter});
        return '';
      // Uses up a value without showing it: "a%_b" with 1 and 2 gives "ab" and leaves 2.
      case '_':
        return '';
      default: {
        const {value} = parameter;
        // Inserted from its source text, so no digits get lost on the way through a number.
        if (isExactNumber(value)) {
          return specifier === 'f' ? value.rawJSON : value.rawJSON.replace(/^(-?\d+)\.\d+$/, '$1');
        }
        // Texts are not converted, so "1" gives NaN. Rounding goes down: -3.7 becomes -4.
        const number = typeof value === 'number' ? value : Number.NaN;
        return String(specifier === 'f' ? number : Math.floor(number));
      }
    }
  };

  let rest = fmt;
  for (let match = SPECIFIER_OR_ESCAPE_SEQUENCE.exec(rest); match; match = SPECIFIER_OR_ESCAPE_SEQUENCE.exec(rest)) {
    const [text, specifier, codes] = match;
    addText(rest.slice(0, match.index));
    rest = rest.slice(match.index + text.length);
    // An escape sequence without codes gives an empty string here, so a check for truth would miss
    // it. It then counts as code 0, a reset.
    if (codes !== undefined) {
      applyEscapeCodes(escapeState, codes.split(';').map(Number));
      // Decorations are stored with a leading blank, which is trimmed here. After a reset the
      // value is empty, which ends the earlier style.
      tokens.push({
        type: 'style',
        value: [...escapeState].map(([name, value]) => `${name}:${value.trimStart()}`).join(';'),
      });
    } else if (specifier !== '%' && used >= parameters.length) {
      // No value is left, so the specifier stays in the text as it was written.
      addText(text);
    } else {
      // The inserted text is searched again: "%sb" with "a%c" and "color: red" gives "a", the
      // style and "b". This ends, because each insertion uses up a value.
      rest = substitute(specifier) + rest;
    }
  }
  addText(rest);
  return {tokens, args: parameters.slice(used)};
}

/**
 * The index is the last digit of the code, and the name becomes part of a CSS variable.
 */
const COLORS = ['black', 'red', 'green', 'yellow', 'blue', 'magenta', 'cyan', 'gray'];
const BRIGHT_COLORS = [
  'darkgray',
  'lightred',
  'lightgreen',
  'lightyellow',
  'lightblue',
  'lightmagenta',
  'lightcyan',
  'white',
];
const FONT_STYLES = new Map([
  [1, ['font-weight', 'bold']],
  [2, ['font-weight', 'lighter']],
  [3, ['font-style', 'italic']],
]);
const DECORATIONS = new Map([
  [4, 'underline'],
  [9, 'line-through'],
  [53, 'overline'],
]);
const DECORATION_ENDS = new Map([
  [24, 'underline'],
  [29, 'line-through'],
  [55, 'overline'],
]);
const PROPERTY_ENDS = new Map([
  [22, 'font-weight'],
  [23, 'font-style'],
  [39, 'color'],
  [49, 'background-color'],
]);

/** Applies the ANSI codes to the style. An empty code counts as 0. */
function applyEscapeCodes(state: Map<string, string>, codes: number[]): void {
  // Codes are taken off the list one by one, so that a colour code can also take the parts that
  // follow it.
  for (let code = codes.shift(); code !== undefined; code = codes.shift()) {
    const [name, value] = FONT_STYLES.get(code) ?? [];
    const decorations = state.get('text-decoration') ?? '';
    const decoration = DECORATIONS.get(code);
    const endedDecoration = DECORATION_ENDS.get(code);
    const endedProperty = PROPERTY_ENDS.get(code);
    if (code === 0) {
      state.clear();
    } else if (name) {
      state.set(name, value);
    } else if (decoration) {
      if (!decorations.includes(decoration)) {
        state.set('text-decoration', `${decorations} ${decoration}`);
      }
    } else if (endedDecoration) {
      // Each decoration is stored as a blank and its name, as in " underline line-through", so
      // removing one leaves the others well-formed. An empty rest removes the property.
      const left = decorations.replace(` ${endedDecoration}`, '');
      if (left) {
        state.set('text-decoration', left);
      } else {
        state.delete('text-decoration');
      }
    } else if (endedProperty) {
      state.delete(endedProperty);
    } else if (code === 38 || code === 48) {
      if (codes.shift() === 2) {
        // Missing parts count as 0: "48;2;9" gives rgb(9,0,0).
        const [red = 0, green = 0, blue = 0] = codes.splice(0, 3);
        state.set(code === 38 ? 'color' : 'background-color', `rgb(${red},${green},${blue})`);
      }
    } else {
      const isBright = code >= 90;
      const color = (isBright ? BRIGHT_COLORS : COLORS)[code % 10];
      // Bright codes are mapped to the normal decades: 97 gives 9 - 6 = 3, a text colour, and 104
      // gives 10 - 6 = 4, a background.
      const decade = Math.floor(code / 10) - (isBright ? 6 : 0);
      // Other codes are ignored: 98 has no colour, and 77 has one but belongs to decade 7.
      if (color && (decade === 3 || decade === 4)) {
        state.set(decade === 3 ? 'color' : 'background-color', `var(--console-color-${color})`);
      }
    }
  }
}

/**
 * Matches the start of the name, so "background" also admits "background-color", while "position"
 * or "display" are dropped.
 */
const ALLOWED_PROPERTY = /^(?:-webkit-)?(?:background|border|color|font|line|margin|padding|text)/;
const DATA_ADDRESS_OR_TEXT = /url\("data:(?:[^"\\\n\r\f]|\\.)*"\)|"(?:[^"\\\n\r\f]|\\.)*"/gi;
/** Functions that load an address, and characters that could hide one. */
const SUSPICIOUS = /(?:url|src|image|image-set)\(|\/\*|["'\\]/i;

/** Replaces the current style by the declarations that only change how text looks. */
export function updateStyle(currentStyle: StyleMap, styleToAdd: string): void {
  // Styles replace each other rather than add up, so an empty one resets the look.
  currentStyle.clear();
  // The element is never attached. It lets the browser parse the text, drop invalid declarations
  // and split shorthands into single properties.
  const {style} = document.createElement('span');
  style.cssText = styleToAdd;
  for (const property of style) {
    const value = style.getPropertyValue(property);
    if (ALLOWED_PROPERTY.test(property) && !loadsAnything(value)) {
      currentStyle.set(property, {value, priority: style.getPropertyPriority(property)});
    }
  }
}

/**
 * Whether the value may load a resource. The engine normalises most values, but keeps those with `var()` as they were
 * written, comments and escapes included.
 */
function loadsAnything(value: string): boolean {
  // Embedded data and quoted texts are blanked first, so their content can't raise a false alarm.
  // With url("a.png") just the quoted part goes, and the remaining "url(" is still found.
  return SUSPICIOUS.test(value.replace(DATA_ADDRESS_OR_TEXT, ' '));
}
