/*
 * Checks the findings on single images and on a whole manifest, with images drawn on the spot and
 * loaded for real. Expected findings are patterns compared as a complete list, so an extra finding
 * or another order fails as well.
 */
import {expect, test} from 'vitest';
import {loadImage} from '#ui/legacy/controls/UIUtils.ts';
import {checkImage, checkManifest} from './checkManifest.ts';

/**
 * Gives a data URL, which is absolute and so doesn't depend on the manifest URL it is resolved
 * against.
 */
function image(width: number, height: number): string {
  return Object.assign(document.createElement('canvas'), {width, height}).toDataURL();
}

// The repeated `any` is checked once, whereas the leading space yields an empty token that isn't a
// size. 3000x1000 is too wide because 3000 exceeds 2.3 × 1000.
test.each([
  {sizes: '48x48 any any', actual: [48, 48], findings: []},
  {sizes: ' 48x48', actual: [48, 48], findings: [/should state each size/]},
  {sizes: '192x192', actual: [192, 96], findings: [/96px high, but is declared as 192px/]},
  {sizes: '48x48', actual: [48, 48], purpose: 'maskable any', findings: [/own icon/]},
  {sizes: '3000x1000', actual: [3000, 1000], isScreenshot: true, findings: [/as wide/]},
  {sizes: 'any', actual: [300, 600], isScreenshot: true, findings: [/size in pixels/, /at least 320/]},
])(
  'an image of $actual declared as "$sizes"',
  async ({actual: [width, height], findings, isScreenshot = false, ...members}) => {
    const checked = await checkImage(location.href, {...members, src: image(width, height)}, isScreenshot, loadImage);
    expect(checked.findings).toEqual(findings.map(finding => expect.stringMatching(finding)));
  },
);

test('members of the wrong type count as absent, and screenshots of one form factor must agree in shape', async () => {
  const screenshot = (width: number, height: number) => ({
    src: image(width, height),
    sizes: `${width}x${height}`,
    form_factor: 'wide',
  });
  // The null icon is treated as an object without members, hence the missing src, and the text in
  // `shortcuts` as an empty list.
  const manifest = {
    icons: [null],
    shortcuts: 'none',
    screenshots: [screenshot(640, 360), screenshot(640, 400)],
  };
  const {findings} = await checkManifest(location.href, manifest, loadImage);
  expect(findings).toEqual(
    [/same aspect ratio/, /mobile/, /has no src/, /square icon/].map(finding => expect.stringMatching(finding)),
  );
});
