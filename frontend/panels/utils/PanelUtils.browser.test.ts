/*
 * Runs the icon, image preview and CSS copying helpers of PanelUtils in a real page, since the
 * checks read computed styles and wait for images to load. Requests are built without a backend
 * and given just the facts a case needs. Nearly all checks look at the element that comes back:
 * its mask, its classes or its dot.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {lineDiff} from '#models/text_utils/TextDiff.ts';
import {setUpPage} from '#testing/page.ts';
import {PanelUtils} from './PanelUtils.ts';

beforeEach(() => setUpPage());

/**
 * The type stands apart from the copied fields because it is given as a key of resourceTypes and
 * goes through setResourceType.
 */
interface Facts extends Partial<Pick<NetworkRequest, 'failed' | 'statusCode' | 'mimeType' | 'hasOverriddenContent'>> {
  type?: keyof typeof resourceTypes;
}

/**
 * Fields that a case leaves out keep the values of a new request, so each row shows just what
 * decides its icon.
 */
function request({type = 'Fetch', ...facts}: Facts): NetworkRequest {
  const request = NetworkRequest.createWithoutBackendRequest('1', 'https://a.test/x', '', null);
  request.setResourceType(resourceTypes[type]);
  return Object.assign(request, facts);
}

// The rows pin down precedence as well as names: a failed flag loses against status 200, and
// status 404 wins over an override. A style sheet reported as Other stays generic, while a script
// reported as Other gets the script icon.
test.each<[Facts, string]>([
  [{failed: true, statusCode: 200}, 'file-fetch-xhr'],
  [{failed: true}, 'cross-circle-filled'],
  [{statusCode: 404, hasOverriddenContent: true}, 'cross-circle-filled'],
  [{statusCode: 404, type: 'Prefetch'}, 'warning-filled'],
  [{mimeType: 'text/javascript'}, 'file-script'],
  [{mimeType: 'text/javascript', type: 'Other'}, 'file-script'],
  [{mimeType: 'text/css', type: 'Other'}, 'file-generic'],
  [{mimeType: 'application/vnd.api+json', type: 'XHR'}, 'file-json'],
  [{mimeType: 'application/manifest+json', type: 'Manifest'}, 'file-manifest'],
])('a request with %j has the icon %s', (facts, name) => {
  const element = PanelUtils.getIconForNetworkRequest(request(facts));
  // `closest` also tests the element itself, which is where a plain icon has its class.
  const icon = element.closest<HTMLElement>('.icon') ?? element.querySelector<HTMLElement>('.icon');
  expect(icon?.style.mask).toContain(`--image-file-${name})`);
});

test('a request with an overridden response has a document with a dot', () => {
  document.body.append(PanelUtils.getIconForNetworkRequest(request({hasOverriddenContent: true})));
  const icon = document.querySelector('rorezuvu-icon[name="document"]')!;
  // The dot is the `::after` box of the icon, so it can be seen in computed style but not in the
  // DOM.
  const {content, backgroundColor} = getComputedStyle(icon, '::after');
  expect([content, backgroundColor]).toEqual(['""', expect.stringMatching(/^rgb\(/)]);
});

test('an image shows itself, and its icon when it cannot', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg"/>';
  for (const [content, shown] of [
    [new ContentData(svg, false, 'image/svg+xml'), true],
    [new ContentData('no image', false, 'image/svg+xml'), false],
    [{error: 'gone'}, false],
  ] as const) {
    // Reported as a script on purpose: an image response wins over whatever type was reported.
    const image = request({type: 'Script', mimeType: 'image/svg+xml'});
    image.setContentDataProvider(async () => content);
    const element = PanelUtils.getIconForNetworkRequest(image);
    // Holds for the failing cases too, because the fallback replaces the preview later.
    expect(element.className).toBe('image icon');
    if (shown) {
      await vi.waitFor(() => expect(element.querySelector('img')?.complete).toBe(true));
    } else {
      // The mask is set after the image is removed, so once it is there the check below can't come
      // too early.
      await vi.waitFor(() => expect(element.style.mask).toContain('file-image'));
    }
    expect(Boolean(element.querySelector('img'))).toBe(shown);
  }
});

test('the changes of a style sheet can be copied', async () => {
  const original = '@import "x.css";\n@media print {\n  a,\n  b {\n    color: red;\n    top: 0;\n  }\n}'.split('\n');
  const current = original.map(line => line.replace('red', 'blue'));
  const changes = await PanelUtils.formatCSSChangesFromDiff(lineDiff(original, current));
  // The import and `top: 0` are unchanged and stay out, and the selector list `a,` and `b` is
  // joined on one line.
  expect(changes).toBe('@media print {\n  a, b {\n    /* color: red; */\n    color: blue;\n  }\n}');
  expect(await PanelUtils.formatCSSChangesFromDiff(lineDiff(original, original))).toBe('');
});
