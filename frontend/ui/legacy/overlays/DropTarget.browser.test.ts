/*
 * Checks which dragged items each transfer type accepts and when the covering message comes and
 * goes. Each case builds one DropTarget on a detached div and sends it a folder, an image and a
 * text in turn, so an item must leave neither a mask nor a recorded call for the next.
 */
import {beforeAll, expect, it, vi} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {DropTarget, type TransferType, Type} from './DropTarget.ts';

beforeAll(() => setUpPage());

function drag(element: Element, type: string, items: Array<{kind: string; type: string}>): DragEvent {
  const event = new DragEvent(type, {bubbles: true, cancelable: true});
  // A DragEvent built without a dataTransfer has null there, so an own property shadows the
  // getter.
  Object.defineProperty(event, 'dataTransfer', {value: {items, dropEffect: 'none'}});
  element.dispatchEvent(event);
  return event;
}

const folder = {kind: 'file', type: ''};
const image = {kind: 'file', type: 'image/png'};
const text = {kind: 'string', type: 'text/plain'};

it.each<[TransferType, object[]]>([
  [Type.Folder, [folder]],
  [Type.File, [folder, image]],
  [Type.WebFile, [image]],
  [Type.ImageFile, [image]],
  [Type.URI, []],
])('takes by %j only what it is for', (type, accepted) => {
  const element = document.createElement('div');
  const drop = vi.fn();
  const target = new DropTarget(element, [type], 'Drop here', drop);
  for (const item of [folder, image, text]) {
    const event = drag(element, 'dragover', [item]);
    // A repeated dragover must not add a second mask: the child count stays 1.
    drag(element, 'dragover', [item]);
    expect([event.defaultPrevented, element.childElementCount]).toEqual(
      accepted.includes(item) ? [true, 1] : [false, 0],
    );
    const mask = element.firstElementChild;
    if (mask) {
      expect(mask.shadowRoot?.querySelector('.drop-target-message')?.textContent).toBe('Drop here');
      drag(mask, 'drop', [item]);
      expect([drop.mock.calls.length, element.childElementCount]).toEqual([1, 0]);
      drop.mockClear();
      drag(element, 'dragover', [item]);
      // Disabling between dragover and drop must still remove the mask, but without calling the
      // handler.
      target.setEnabled(false);
      drag(element.firstElementChild!, 'drop', [item]);
      target.setEnabled(true);
      expect([drop.mock.calls.length, element.childElementCount]).toEqual([0, 0]);
    }
  }
});
