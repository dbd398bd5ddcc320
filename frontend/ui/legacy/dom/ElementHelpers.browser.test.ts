/*
 * Exercises the element helpers, and two widgets that build on the DOM, against real layout, focus
 * and events. Each test gets a fresh section whose shadow root holds one div, and the section is
 * removed afterwards. The set of elements being edited belongs to the module and outlives the
 * section, so a test that marks an element has to unmark it again.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {ResizerWidget} from '#ui/legacy/layout/ResizerWidget.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import {createShadowRootWithCoreStyles} from './CoreStyles.ts';
import {
  deepElementFromEvent,
  deepElementFromPoint,
  ElementFocusRestorer,
  enclosingNodeOrSelfWithNodeName,
  isBeingEdited,
  isEditing,
  markBeingEdited,
  measurePreferredSize,
} from './ElementHelpers.ts';

let host: HTMLElement;
let inner: HTMLElement;

beforeEach(() => {
  setUpPage();
  host = document.body.appendChild(document.createElement('section'));
  // The fixed size of 40 by 30 gives the hit test a known area and the measuring test its expected
  // numbers.
  const shadowRoot = createShadowRootWithCoreStyles(host, {cssFile: 'div { width: 40px; height: 30px }'});
  inner = shadowRoot.createChild('div');
});

afterEach(() => host.remove());

it('looks across shadow roots', () => {
  const {x, y} = inner.getBoundingClientRect();
  expect(deepElementFromPoint(document, x + 5, y + 5)).toBe(inner);
  let found: Node | null | undefined;
  host.addEventListener('click', event => {
    found = deepElementFromEvent(event);
  });
  // A composed event leaves the shadow root, but a listener on the host sees the host as its
  // target. The helper has to find the inner element again from the position.
  inner.dispatchEvent(new MouseEvent('click', {bubbles: true, composed: true, clientX: x + 5, clientY: y + 5}));
  expect(found).toBe(inner);
  // Without coordinates all the position fields are 0, which counts as no position.
  inner.dispatchEvent(new MouseEvent('click', {bubbles: true, composed: true}));
  expect(found).toBe(null);
  // The walk leaves the shadow root through its host, and the case of the name doesn't matter.
  expect(enclosingNodeOrSelfWithNodeName(inner, 'Section')).toBe(host);
  expect(enclosingNodeOrSelfWithNodeName(inner, 'p')).toBe(null);
});

it('knows what is being edited', () => {
  expect([markBeingEdited(host, true), markBeingEdited(host, true)]).toEqual([true, false]);
  // The div counts as edited through its marked host. The text node inside it doesn't, because
  // only elements can.
  expect([isBeingEdited(inner), isBeingEdited(inner.appendChild(new Text('x'))), isEditing()]).toEqual([
    true,
    false,
    true,
  ]);
  expect([markBeingEdited(host, false), isBeingEdited(inner), isEditing()]).toEqual([true, false, false]);
  // With no marked element left, the answer depends on the focused element alone.
  inner.contentEditable = 'plaintext-only';
  inner.focus();
  expect(isEditing()).toBe(true);
});

it('measures an element on its own and puts it back', () => {
  // This sibling shows that the div returns to its old place and not to the end of its parent.
  const next = host.shadowRoot!.createChild('p');
  expect(measurePreferredSize(inner, host.shadowRoot!.createChild('span'))).toMatchObject({width: 40, height: 30});
  expect([inner.nextSibling, inner.style.position]).toEqual([next, '']);
});

it('gives focus back once, unless it has moved on', () => {
  const [first, second, third] = [1, 2, 3].map(() => host.shadowRoot!.createChild('input'));
  first.focus();
  // The restorer remembers the first input, which has the focus at this moment, and then focuses
  // the second.
  const restorer = new ElementFocusRestorer(second);
  restorer.restore();
  expect(host.shadowRoot!.activeElement).toBe(first);
  second.focus();
  // The first restore let go of both elements, so this one leaves the focus on the second input.
  restorer.restore();
  const other = new ElementFocusRestorer(first);
  // Focus has left the element that the restorer focused, so restoring mustn't pull it back to the
  // second input.
  third.focus();
  other.restore();
  expect(host.shadowRoot!.activeElement).toBe(third);
});

it('ends a drag whose handle was disabled meanwhile', () => {
  const resizer = new ResizerWidget();
  const events: unknown[] = [];
  resizer.addEventListener('ResizeStart', ({data}) => events.push(data));
  resizer.addEventListener('ResizeUpdateXY', ({data}) => events.push(data));
  resizer.addEventListener('ResizeEnd', () => events.push('end'));
  resizer.addElement(inner);
  // Adding the handle twice mustn't double the events.
  resizer.addElement(inner);
  const child = inner.createChild('b');
  const send = (target: Element, type: string, clientX: number, buttons = 1) =>
    target.dispatchEvent(
      new PointerEvent(type, {bubbles: true, composed: true, button: 0, buttons, clientX, clientY: 1}),
    );
  // The press lands on a child and not on the handle itself, so no drag starts.
  send(child, 'pointerdown', 5);
  expect(events).toEqual([]);
  send(inner, 'pointerdown', 5);
  send(inner, 'pointermove', 9);
  // From here on the drag yields a single end event: no update for 10 or 11, and the last press
  // starts nothing new.
  resizer.setEnabled(false);
  expect(inner.style.cursor).toBe('');
  send(inner, 'pointermove', 10);
  send(inner, 'pointermove', 11);
  send(inner, 'pointerdown', 5);
  expect(events).toEqual([
    {startX: 5, currentX: 5, startY: 1, currentY: 1},
    {startX: 5, currentX: 9, startY: 1, currentY: 1, shiftKey: false},
    'end',
  ]);
});

it('rebuilds throttled content only while it is shown', async () => {
  const doUpdate = vi.fn(async () => {});
  class Content extends ThrottledWidget {
    protected override doUpdate = doUpdate;
  }
  const widget = new Content(false, 30);
  widget.markAsRoot();
  // Asked for while the widget is hidden, the update doesn't run; updateComplete gives false, and
  // the content is built once the widget is shown.
  widget.update();
  expect(await widget.updateComplete).toBe(false);
  widget.show(document.body);
  await widget.updateComplete;
  expect(doUpdate).toHaveBeenCalledOnce();
  // Three requests in a row are answered by one run.
  for (let i = 0; i < 3; ++i) {
    widget.update();
  }
  await widget.updateComplete;
  expect(doUpdate).toHaveBeenCalledTimes(2);
  widget.update();
  // Detached before the update could run, the widget stays at two runs until it is shown again.
  widget.detach();
  await widget.updateComplete;
  expect(doUpdate).toHaveBeenCalledTimes(2);
  widget.show(document.body);
  await widget.updateComplete;
  expect(doUpdate).toHaveBeenCalledTimes(3);
  widget.detach();
});
