/*
 * Checks which rows the image card shows, and for which addresses there is no card. Fake resources
 * stand behind a replaced address lookup. The cases of the table run the same steps: build a card
 * for an address, read its table rows as text and compare them with the expected ones.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {setUpPage} from '#testing/page.ts';
import {ImagePreview, type ImagePreviewOptions} from './ImagePreview.ts';

const SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>';

function resource(url: string, type: keyof typeof resourceTypes, content: string): Resource {
  const agent = {
    // Empty content gives an answer with an error and no content, which makes the case of
    // gone.svg.
    invoke_getResourceContent: async () =>
      content
        ? {content, base64Encoded: false, getError: () => undefined}
        : {getError: () => 'No resource with given URL found'},
  };
  const mimeType = 'image/svg+xml';
  // The size of 2500 is what the card shows as 2.5 kB, whatever the length of the content.
  return new Resource({agent} as never, null, url, '', 'frame', null, resourceTypes[type], mimeType, null, 2500);
}

const resources = [
  resource('https://a.test/a.svg', 'Image', SVG),
  resource('https://a.test/gone.svg', 'Image', ''),
  resource('https://a.test/broken.svg', 'Image', 'no image'),
  resource('https://a.test/page', 'Document', SVG),
];
vi.spyOn(ResourceTreeModel, 'resourceForURL').mockImplementation(
  url => resources.find(resource => resource.url === url) ?? null,
);

beforeEach(() => setUpPage());

const A = 'https://a.test/a.svg';
const SIZE = ['Rendered size:40 × 20 px', 'Rendered aspect ratio:2∶1'];
const FILE = ['File size:2.5 kB', `Current source:${A}`];

// Null in the last column expects no card. In the fourth case the drawn 20 × 20 differs from the
// file's own 40 × 20, so the intrinsic rows join in.
test.each<[string, boolean, ImagePreviewOptions, string[] | null]>([
  [A, true, {}, [...SIZE, ...FILE]],
  [A, false, {}, FILE],
  [A, true, {hideFileData: true}, SIZE],
  [
    A,
    true,
    {hideFileData: true, precomputedFeatures: {renderedWidth: 20, renderedHeight: 20}},
    [
      'Rendered size:20 × 20 px',
      'Rendered aspect ratio:1∶1',
      'Intrinsic size:40 × 20 px',
      'Intrinsic aspect ratio:2∶1',
    ],
  ],
  ['https://a.test/page', false, {precomputedFeatures: {renderedWidth: 1, renderedHeight: 1, currentSrc: A}}, FILE],
  ['https://a.test/page', false, {}, null],
  ['https://a.test/unknown.svg', false, {}, null],
  ['https://a.test/gone.svg', false, {}, null],
  ['https://a.test/broken.svg', false, {}, null],
])('the card of %s (dimensions: %j, %j)', async (url, showDimensions, options, rows) => {
  const card = await ImagePreview.build(null, url, showDimensions, options);
  // White space becomes a plain space, so that a non-breaking one in a formatted value equals the
  // one typed above.
  const texts = Array.from(card?.shadowRoot?.querySelectorAll('tr') ?? [], ({textContent}) =>
    textContent.replace(/\s/g, ' '),
  );
  // The first row holds the image and is left out. Without a card the value is null, not an empty
  // list.
  expect(card && texts.slice(1)).toEqual(rows);
});

test('an image without a usable address is from an unknown source', () => {
  expect(ImagePreview.defaultAltTextForImageURL('nowhere')).toBe('Image from unknown source');
  expect(ImagePreview.defaultAltTextForImageURL(A)).toBe('Image from a.svg');
});
