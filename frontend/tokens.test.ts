/*
 * Checks the design tokens without a browser, by reading the sheets as text. The first suite
 * collects each theme's tokens with regular expressions, follows `var()` references to a colour
 * and compares the contrast of texts with the grounds they stand on. The last test instead scans
 * all sources below this directory and reports token names that none of them defines.
 */
import {readdirSync, readFileSync} from 'node:fs';
import {wcagContrast} from 'culori';
import {describe, expect, it} from 'vitest';

/**
 * The order matters: in `tokensOf` a token of the second sheet replaces one of the same name from
 * the first.
 */
const sheets = ['design_system_tokens', 'application_tokens'].map(name =>
  readFileSync(new URL(`${name}.css`, import.meta.url), 'utf8'),
);

/** The tokens as a page of that theme resolves them. */
function tokensOf(theme: 'light' | 'dark'): Map<string, string> {
  const tokens = new Map<string, string>();
  for (const sheet of sheets) {
    const plain = sheet.slice(0, sheet.indexOf('@media'));
    for (const [, selector, body] of plain.matchAll(/(:root[^{]*)\{([^}]*)\}/g)) {
      // The dark theme reads the light blocks as well, because a dark block needs to hold only
      // what differs. Later entries overwrite earlier ones in the map, so dark blocks must follow
      // the light ones.
      if (theme === 'dark' || !selector.includes('dark')) {
        for (const [, name, value] of body.matchAll(/(--[\w-]+):\s*([^;]+);/g)) {
          tokens.set(name, value);
        }
      }
    }
  }
  return tokens;
}

function colorOf(tokens: Map<string, string>, name: string): string {
  const value = tokens.get(name) ?? `missing ${name}`;
  // Only a value that is a single `var()` without a fallback is followed, through as many steps as
  // it takes; references must not form a circle, or the recursion would not end.
  const reference = /^var\((--[\w-]+)\)$/.exec(value);
  return reference ? colorOf(tokens, reference[1]) : value;
}

const hues = ['primary', 'error', 'yellow', 'green', 'blue', 'purple', 'cyan', 'orange', 'pink'];

describe.each(['light', 'dark'] as const)('tokens, %s', theme => {
  const tokens = tokensOf(theme);
  // Taken from the sheets themselves, so a new code token is checked without being listed here.
  const codeTokens = [...tokens.keys()].filter(name => name.startsWith('--sys-color-token-'));
  const plainTexts = ['on-surface', 'on-surface-subtle', ...hues].map(name => `--sys-color-${name}`);

  it.each<[string, string[]]>([
    ['surface', [...plainTexts, ...codeTokens]],
    ['app-base-container', [...plainTexts, ...codeTokens]],
    ['neutral-container', ['on-surface', 'on-surface-subtle', 'token-subtle'].map(name => `--sys-color-${name}`)],
    ['tonal-container', ['--sys-color-on-tonal-container']],
    ['error-container', ['--sys-color-error', '--sys-color-on-error-container', '--sys-color-on-surface']],
    ['yellow-container', ['--sys-color-yellow', '--sys-color-on-yellow-container', '--sys-color-on-surface']],
    ['green-container', ['--sys-color-green', '--sys-color-on-green-container']],
    ['primary', ['--sys-color-on-primary']],
    ['inverse-surface', ['--sys-color-inverse-on-surface']],
  ])('texts are legible on %s', (ground, texts) => {
    const background = colorOf(tokens, `--sys-color-${ground}`);
    // The negated comparison also catches a contrast that is NaN, which `contrast < 4.5` would let
    // pass. Exactly 4.5 is enough.
    const faint = texts
      .map(text => ({text, contrast: wcagContrast(colorOf(tokens, text), background)}))
      .filter(({contrast}) => !(contrast >= 4.5));
    expect(faint).toEqual([]);
  });
});

it('defines every token that the sources use', () => {
  const files = readdirSync(import.meta.dirname, {recursive: true, encoding: 'utf8'}).filter(file =>
    /\.(ts|css|html)$/.test(file),
  );
  const sources = files.map(file => readFileSync(`${import.meta.dirname}/${file}`, 'utf8'));
  // An element may have variables of its own, set in its sheet or its code.
  const defined = new Set(
    sources.flatMap(source => [...source.matchAll(/(--[\w-]+)(?::|', )/g)].map(([, name]) => name)),
  );
  // A match that ends in a hyphen is the fixed start of a name put together in code, as in
  // `--sys-color-${name}`, and cannot be looked up.
  const token = /--(?:sys-(?:color|size|shape|typescale|elevation|font)|ref-palette|app-color|icon|issue-color)[\w-]*/g;
  const unknown = sources.flatMap((source, index) =>
    [...source.matchAll(token)]
      .filter(([name]) => !name.endsWith('-') && !defined.has(name))
      .map(([name]) => `${files[index]}: ${name}`),
  );
  expect(unknown).toEqual([]);
});
