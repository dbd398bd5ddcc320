/*
 * Checks with a real browser that formatting keeps the meaning of style sheets. Each sheet,
 * written by hand here or taken from an installed package, is formatted, and the page then parses
 * both texts and compares the rules it got from them. Formatting the result once more must also
 * change nothing.
 */
import {readdirSync, readFileSync} from 'node:fs';
import {expect, it} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {format} from './format.ts';

/** Every at-rule with a block or a condition, each with what may stand in it. */
const AT_RULES = `@charset "utf-8";@import url(a.css) layer(a) supports(display:grid) screen and (width>1px);
@namespace svg url(http://www.w3.org/2000/svg);@layer a,b.c;@layer b.c{p:first-child{top:0}svg|a{left:0}}@layer{i:hover{top:0}}
@media screen and (min-width:1px) and (orientation:landscape){a:hover{color:red;aspect-ratio:1/2}}
@supports (display:grid) and (not (--a:b)){a:is(:hover,:focus){inset-inline:0}}@supports selector(a:hover>b){b{top:0}}
@container box (width>1px){a:hover{top:0}}@container style(--a:b){a:hover{top:0}}
@scope (.a:hover) to (.b:first-child){:scope{top:0}img:hover{left:0}}@starting-style{a:hover{opacity:0}}
@font-face{font-family:"A;b{}";src:url(data:font/woff2;base64,d09GMg==) format("woff2"),url(a.woff);unicode-range:u+26,u+0-7f}
@font-feature-values A{@styleset{nice-style:12}@swash{fancy:2}}
@font-palette-values --a{font-family:A;base-palette:1;override-colors:0 red,1 #fff}
@counter-style a{system:cyclic;symbols:"\\1F44D" ":";suffix:" "}
@property --a{syntax:"<length> | <color>";inherits:false;initial-value:1px}
@keyframes a{from{top:0}50.5%{top:1px;animation-timing-function:steps(2,jump-none)}to{top:2px}}
@-webkit-keyframes b{0%{opacity:0}100%{opacity:1}}@page :first{margin:1cm;@top-left{content:"a:b"}}
@position-try --b{inset:auto;position-area:top}@view-transition{navigation:auto}
@function --c(--d <length>:1px) returns <length>{--e:var(--d);result:calc(var(--e)*2)}@unknown a:b{c:d{e:f}}@unknown g;`;

/**
 * Nested selectors such as "p:first-child" begin like a declaration, and only the "{" after them
 * shows that they are none. The last declaration, "bottom:0", follows nested rules, so the
 * formatter must also find its way back from rules to declarations.
 */
const NESTING = `.card{color:red;p:first-child{margin-inline:0;&:hover,.a &{top:0}}a&{top:0}>b:not(:hover){top:0}+i:hover{left:0}
@media (width>1px){top:0;p:hover{left:0}}@layer x{right:0;p:hover{left:0}}@container (width>1px){a:hover{left:0}}
@supports (top:0){u:hover{left:0}}@scope (.a:hover){s:hover{left:0}}@starting-style{top:0;q:hover{left:0}}bottom:0}`;

/** What other programs stumble over. */
const ODDITIES = `<!--a{top:0}-->/*a{*/b/*c*/.d{/*e:f;*/top/*g*/:/*h*/0/*;*/;left:0;;}
.\\31 0\\:x:hover{*zoom:1;_top:0;filter:progid:DXImageTransform.Microsoft.gradient(startColorstr='#80000000',endColorstr='#80000000')}
a{--a:{b:c;d:e};--b:;--c: ;--d:  f   "g  h"  /* i */ j;--e:[;];--K\\/2:1;width:calc( 1px  +  var(--l,2px) )!important;top:0}
a[b=";"]::after{content:"}\\"a:b{";content:'\\
';background:url(a;b)}c{color:red
;x:y z{top:0}left:0}d{content:"open
;top:0;left:0}e{top:0}}f{top:0}g{(top:0;);left:0}h{top:0;@i j;left:0}
.sm\\:k{color:rgb(0 0 0/50%);margin:-1px -.5em+1px}@media print{.l{top:0`;

/**
 * A package that has no style sheet above the size limit in sheetsOf() makes its test fail, so
 * check that before adding one.
 */
const PACKAGES = [
  '@vitest/browser',
  'animate.css',
  'bootstrap',
  'codemirror5',
  'github-markdown-css',
  'open-props',
  'playwright-core',
  'purecss',
  'tachyons',
  'water.css',
];

/** The larger style sheets of an installed package, minified and not. */
function sheetsOf(name: string): Array<[string, string]> {
  // Relative to the working directory, so the tests have to be started from the folder that
  // contains node_modules.
  const folder = `node_modules/${name}`;
  const files = readdirSync(folder, {recursive: true, encoding: 'utf8'}).filter(file => file.endsWith('.css'));
  return files
    .map((file): [string, string] => [`${name}/${file}`, readFileSync(`${folder}/${file}`, 'utf8')])
    .filter(([, text]) => text.length > 8000);
}

/** Runs in the page. Gives the number of rules and the first ones that differ. */
const compareRules = (...texts: string[]) => {
  // The function is sent to the page as source text, so it may use nothing from this module, only
  // its arguments and the page's globals. The formatter writes "(min-width:1px)" as "(min-width:
  // 1px)". The replacements below bring both to the first form, so that this doesn't count as a
  // difference.
  const [original, formatted] = texts.map(text => {
    const element = document.createElement('style');
    element.textContent = text;
    // An element has a sheet only while it is in the document. It is removed again below, once its
    // rules have become plain strings.
    document.head.append(element);
    // Browsers keep some texts as they were written, with their white space.
    const rules = [...element.sheet!.cssRules].map(({cssText}) =>
      cssText.replace(/\s+/g, ' ').replace(/(\([\w-]+:) /g, '$1'),
    );
    element.remove();
    return rules;
  });
  // Walks through the original's rules only. A rule missing from the formatted text shows up as
  // undefined and so differs, but surplus rules at its end are noticed only by their count.
  const index = original.findIndex((rule, i) => rule !== formatted[i]);
  return {
    counts: [original.length, formatted.length],
    different: index === -1 ? [] : [original[index], formatted[index]],
  };
};

it.each<[string, () => Array<[string, string]>]>([
  [
    'what is rarely written',
    () => [
      ['at-rules', AT_RULES],
      ['nesting', NESTING],
      ['oddities', ODDITIES],
    ],
  ],
  ...PACKAGES.map((name): [string, () => Array<[string, string]>] => [name, () => sheetsOf(name)]),
])('leaves the meaning of style sheets as it was: %s', async (_, read) => {
  createSettings();
  registerModels();
  const {page} = await attachToPage({'index.html': '<!doctype html><head>'});
  const sheets = read();
  // With an empty list the loop below would check nothing and the test would pass.
  expect(sheets).not.toEqual([]);
  for (const [name, text] of sheets) {
    const formatted = format('text/css', text).content;
    // JSON.stringify() turns the texts into string literals, so quotes, backslashes and line
    // breaks in them don't break the expression.
    const {counts, different} = (await page.evaluate(
      `(${compareRules})(${JSON.stringify(text)}, ${JSON.stringify(formatted)})`,
    )) as ReturnType<typeof compareRules>;
    // Checked before the counts, since the two rule texts say more about a failure than two
    // numbers.
    expect(different, name).toEqual([]);
    expect(counts[0], name).toBe(counts[1]);
    // Two sheets in which the browser found no rules would also be equal.
    expect(counts[0], name).toBeGreaterThan(0);
    expect(format('text/css', formatted).content, name).toBe(formatted);
  }
});
