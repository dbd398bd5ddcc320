/*
 * Checks in a real page the texts and views made from binary content that arrives in chunks. The
 * helper receive() feeds bytes to a stream and returns a function to add more, so a test can let
 * the body grow before or after its view is shown. A shown widget is kept in a shared variable,
 * from which it is detached after each test.
 */
import {afterEach, beforeEach, expect, it} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {setUpPage} from '#testing/page.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {BinaryResourceViewFactory} from './BinaryResourceViewFactory.ts';
import type {MemoryHexView} from './StreamingContentHexView.ts';

let root: Widget | undefined;

beforeEach(() => setUpPage());
afterEach(() => root?.detach());

function show(widget: Widget): void {
  root = widget;
  widget.element.style.cssText = 'position: absolute; inset: 0; display: flex; flex-direction: column';
  widget.markAsRoot();
  widget.show(document.body);
}

function receive(...chunks: number[][]) {
  const content = StreamingContentData.create('application/octet-stream');
  // btoa() takes one character for each byte, hence the detour through a string.
  const add = (bytes: number[]) => content.addChunk(btoa(String.fromCharCode(...bytes)));
  chunks.forEach(add);
  return {add, factory: new BinaryResourceViewFactory(content, 'https://a.test/', resourceTypes.Fetch)};
}

/**
 * A selector doesn't reach into shadow trees, so these helpers go down one shadow root at a time.
 */
const inspectorOf = (view: MemoryHexView) => view.contentElement.querySelector('rorezuvu-linear-memory-inspector')!;
const viewerOf = (view: MemoryHexView) =>
  inspectorOf(view).shadowRoot!.querySelector('rorezuvu-linear-memory-inspector-viewer')!;
const bytesOf = (view: MemoryHexView) =>
  [...viewerOf(view).shadowRoot!.querySelectorAll('.byte-cell')].map(cell => cell.textContent).join('');
const firstAddressOf = (view: MemoryHexView) => viewerOf(view).shadowRoot!.querySelector('.address')!.textContent;

it('gives all that has arrived as Base64, digits and text', () => {
  const {factory} = receive([0x48, 0x0a], [0xff]);
  // The chunks alone would be "SAo=" and "/w==", so joining their Base64 isn't enough. The byte ff
  // is not valid UTF-8 and turns into the replacement character.
  expect([factory.base64(), factory.hex(), factory.utf8()]).toEqual(['SAr/', '480aff', 'H\n\ufffd']);
});

it('text views show what has arrived by the time they are shown, and then follow', async () => {
  const {add, factory} = receive([0x61]);
  const view = factory.createUtf8View();
  // Arrives between making and showing the view, so a view that read its text too early would lack
  // the "b".
  add([0x62]);
  show(view);
  await expect.poll(() => view.textEditor.state.sliceDoc()).toBe('ab');
  add([0x63]);
  await expect.poll(() => view.textEditor.state.sliceDoc()).toBe('abc');
});

it('the reader of a long body keeps the place while it grows; every byte can be reached', async () => {
  // The shifted part tells blocks of 256 bytes apart: address 0 holds 0, but address 256 holds 1.
  const byteAt = (address: number) => (address * 7 + (address >> 8)) & 255;
  const {add, factory} = receive(Array.from({length: 20_000}, (_, address) => byteAt(address)));
  const view = factory.createHexView();
  show(view);
  await expect.poll(() => bytesOf(view).length).toBeGreaterThan(400);

  const input = inspectorOf(view)
    .shadowRoot!.querySelector('rorezuvu-linear-memory-inspector-navigator')!
    .shadowRoot!.querySelector('input')!;
  // The last byte, the first, and one that doesn't start a row.
  for (const address of [19_999, 0, 7_001]) {
    input.value = String(address);
    input.dispatchEvent(new Event('change'));
    const start = Number.parseInt(firstAddressOf(view)!, 16);
    expect(start).toBeLessThanOrEqual(address);
    expect(
      bytesOf(view)
        .slice(2 * (address - start))
        .slice(0, 2),
    ).toBe(byteAt(address).toString(16).toUpperCase().padStart(2, '0'));
  }

  const place = firstAddressOf(view);
  add([1, 2, 3]);
  input.value = '20003';
  // The event is sent again at each attempt, because the view may learn of the new bytes later.
  // 0x4E23 is 20003, the length after 20000 and 3 bytes.
  await expect
    .poll(() => {
      input.dispatchEvent(new Event('input'));
      return input.title;
    })
    .toContain('0x00004E23');
  expect(firstAddressOf(view)).toBe(place);
  // The last address is one less than the length, so the three new bytes must end what is shown.
  input.value = '20002';
  input.dispatchEvent(new Event('change'));
  expect(bytesOf(view)).toMatch(/010203$/);
});
