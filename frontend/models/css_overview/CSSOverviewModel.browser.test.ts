/*
 * Attaches to a page built from inline markup and compares each kind of collected data with what
 * its few rules must yield. Settings and models are set up before the target is attached.
 */
import {expect, test} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {CSSOverviewModel} from './CSSOverviewModel.ts';
import '#testing/locale.ts';

test('collects the styles of a real page', async () => {
  createSettings();
  registerModels();
  const {target} = await attachToPage({
    'index.html': `<style>
      p.faint, [lang] { color: #777; background: #fff; top: 3px; border: 0 solid blue }
      @media (min-width: 1px) { * > #x:nth-child(odd) { width: 5px; vertical-align: middle } }
    </style><p class=faint><b id=x>text</b>more</p><svg><rect fill="#00ff0080" width=1 height=1 /></svg>`,
  });
  const model = CSSOverviewModel.forTarget(target)!;
  // At once, as when the user captures right after the page has been opened.
  expect([...(await model.getMediaQueries()).keys()]).toEqual(['(min-width: 1px)']);
  const stats = await model.getNodeStyleStats();
  expect([...stats.fillColors.keys()]).toContain('#00ff0080');
  // The border has a colour but a width of 0, so blue must not be collected.
  expect(stats.borderColors.size).toBe(0);
  // #777 on white has a contrast of about 4.48, just below the 4.5 that AA demands for normal
  // text.
  expect(stats.textColorContrastIssues.get('#777777_#ffffff')?.[0].thresholdsViolated).toEqual({
    aa: true,
    aaa: true,
    apca: false,
  });
  // <html>, <body>, <p>, <b>, <svg> and <rect>. A text isn't listed beside its element.
  expect(stats.elementCount).toBe(6);
  expect(stats.backgroundColors.get('#ffffff')?.size).toBe(1);
  // `top` is reported for a paragraph that isn't positioned, and `width` for the inline `<b>`.
  // `vertical-align` works on inline elements, so it must be missing here.
  expect([...stats.unusedDeclarations.values()].map(([first]) => first.declaration)).toEqual([
    'top: 3px',
    'width: 5px',
  ]);
  // `p.faint` and the selector with `#x` are the two that aren't simple. `:nth-child(odd)` adds to
  // no kind of its own.
  expect(await model.getGlobalStylesheetStats()).toEqual({
    styleRules: 2,
    inlineStyles: 1,
    externalSheets: 0,
    stats: {type: 1, class: 1, id: 1, universal: 1, attribute: 1, nonSimple: 2},
  });
});
