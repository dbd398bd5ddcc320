/*
 * Checks the methods that importing the extension module for its side effects puts on nodes,
 * elements, events and class lists, together with some helpers for words and focus. Tests on
 * walking, ancestry, focus and selection share a small host with a shadow root and a slot, while
 * the others build their few elements in the body. Focus, selection and boxes are read from the
 * live page, so the elements are attached before they are examined.
 */
import './dom_extension.ts';
import {afterEach, describe, expect, it, vi} from 'vitest';
import {deepActiveElement, getEnclosingShadowRootForNode, rangeOfWord} from '#core/platform/DOMUtilities.ts';

// Elements left in the body would shift the layout and turn up in the queries of the next test.
afterEach(() => document.body.replaceChildren());

/** A host whose shadow root shows its first child in a slot between two texts, and its second child not at all. */
function createHost() {
  // The `i` has no slot attribute and the shadow root has no unnamed slot, so `hidden` is in the
  // tree but is not displayed. The `b` goes to the slot named `s`.
  document.body.innerHTML = '<main><x-host><b slot="s">two</b><i>hidden</i></x-host><p class="a b">end</p></main>';
  const main = document.querySelector('main')!;
  const host = document.querySelector('x-host')!;
  const root = host.attachShadow({mode: 'open'});
  root.innerHTML = '<style>p{}</style><p>one</p><slot name="s"></slot><p tabindex="0">three</p>';
  return {main, host, root};
}

describe('walking a document', () => {
  it('visits shadow roots and slots in the order of their display', () => {
    const {main, host, root} = createHost();
    // The style's text `p{}` is missing although it lies inside the shadow root, and `two` stands
    // where the slot is, not where the `b` is in the markup.
    expect(main.deepTextContent()).toBe('onetwothreeend');
    expect(host.deepTextContent()).toBe('onetwothree');
    // With the shadow root skipped, the walk goes straight to the host's own children.
    expect(host.traverseNextNode(main, true)).toBe(host.firstChild);
    // `three` is the last text displayed in the host, so the walk ends there instead of going on
    // to `end`.
    expect(root.lastChild!.firstChild!.traverseNextNode(host)).toBeNull();
    // Going backwards from the last paragraph leads into the host's own children, including the
    // one that no slot displays.
    expect(main.lastChild!.traversePreviousNode(main)!.textContent).toBe('hidden');
    expect(main.traversePreviousNode(main)).toBeNull();
  });

  it('knows ancestors across shadow roots', () => {
    const {main, host, root} = createHost();
    const inner = root.querySelector('p')!;
    // A node is not its own ancestor; the `SelfOr` variants below cover that case. A null node has
    // no ancestors and gives false.
    expect([main.isAncestor(inner), inner.isDescendant(main), main.isAncestor(main)]).toEqual([true, true, false]);
    expect([main.isSelfOrAncestor(main), inner.isSelfOrDescendant(host), inner.isAncestor(null)]).toEqual([
      true,
      true,
      false,
    ]);
    // The paragraph's parent is the shadow root, which is no element, so the host is returned for
    // it as well as for the root itself.
    expect([inner.parentElementOrShadowHost(), root.parentElementOrShadowHost()]).toEqual([host, host]);
    expect([inner.getComponentRoot(), getEnclosingShadowRootForNode(inner.firstChild!)]).toEqual([root, root]);
    expect(main.getComponentRoot()).toBe(document);
  });

  it('finds enclosing classes below a bound', () => {
    const {main} = createHost();
    const last = main.querySelector('.a')!;
    expect(last.firstChild!.enclosingNodeOrSelfWithClassList(['a', 'b'])).toBe(last);
    expect(last.enclosingNodeOrSelfWithClass('a')).toBe(last);
    // The bound itself is excluded: the climb stops at `last` before its classes are looked at,
    // although `a` would match.
    expect(last.firstChild!.enclosingNodeOrSelfWithClass('a', last)).toBeNull();
    expect(last.enclosingNodeOrSelfWithClassList(['a', 'c'])).toBeNull();
  });
});

it('follows the focus and the selection into shadow roots', () => {
  const {main, host, root} = createHost();
  const inner = root.querySelector<HTMLElement>('[tabindex]')!;
  inner.focus();
  expect(deepActiveElement(document)).toBe(inner);
  // Focus inside a shadow root makes the host the document's active element, so the host and
  // `main` count as focused. The first paragraph shares the root with the focused one but does not
  // contain it.
  expect([inner.hasFocus(), host.hasFocus(), main.hasFocus(), root.querySelector('p')!.hasFocus()]).toEqual([
    true,
    true,
    true,
    false,
  ]);
  const last = main.querySelector('.a')!;
  getSelection()!.selectAllChildren(last);
  expect([last.hasSelection(), main.hasSelection(), host.hasSelection()]).toEqual([true, true, false]);
  // A collapsed selection is a caret, which does not count as a selection.
  getSelection()!.collapse(last, 0);
  expect(last.hasSelection()).toBe(false);
  // The slotted `b` still belongs to the document's tree, so the document's selection covers it
  // although it is displayed inside the shadow root.
  getSelection()!.selectAllChildren(host.querySelector('b')!);
  expect(root.querySelector('slot')!.assignedNodes()[0].hasSelection()).toBe(true);
});

describe('rangeOfWord', () => {
  it.each([
    ['both', 'cd'],
    ['backward', 'c'],
    ['forward', 'd'],
  ] as const)('finds the word, %s', (direction, word) => {
    document.body.innerHTML = '<div>a b<b>c</b>d e</div>';
    const editable = document.querySelector('div')!;
    // Both a space and the letter b end a word here. From the start of `d e`, the search backwards
    // crosses into `c` and stops after the b of `a b`; the search forwards stops at the space,
    // which gives `c` and `d`.
    const stops = ' b';
    expect(rangeOfWord(editable.lastChild!, 0, stops, editable, direction).toString()).toBe(word);
  });

  it('extends to the edges of the enclosing node', () => {
    document.body.innerHTML = '<div>ab<b>c</b></div>';
    const editable = document.querySelector('div')!;
    const range = rangeOfWord(editable.firstChild!, 1, ' ', editable);
    // Without a stop character the range grows to the whole `div`. Its end is then counted in
    // child nodes, the text and the `b`, hence 2.
    expect([range.toString(), range.startContainer, range.endOffset]).toEqual(['abc', editable, 2]);
    // A start node that is not a text yields an empty range at its beginning, whatever the offset.
    const whole = rangeOfWord(editable, 1, ' ', editable);
    expect([whole.startOffset, whole.endOffset, whole.collapsed]).toEqual([0, 0, true]);
    expect(() => rangeOfWord(document, 0, ' ')).toThrow('No `ownerDocument` found for rootNode');
  });
});

it('shortens very long texts', () => {
  const element = document.body.createChild('div', 'long');
  // Exactly 10000 characters are still within the limit; one more is too long.
  expect(element.setTextContentTruncatedIfNeeded('a'.repeat(10000))).toBe(false);
  expect(element.textContent).toHaveLength(10000);
  expect(element.setTextContentTruncatedIfNeeded('a'.repeat(10001))).toBe(true);
  expect(element.textContent.length).toBeLessThanOrEqual(10000);
  element.setTextContentTruncatedIfNeeded('a'.repeat(10001), 'too long');
  expect([element.textContent, element.className]).toEqual(['too long', 'long']);
});

it('measures boxes across windows and places elements by them', () => {
  const frame = document.body.createChild('iframe');
  frame.style.cssText = 'position: absolute; left: 30px; top: 40px; border: 0; width: 200px; height: 100px';
  const inner = frame.contentDocument!.createElement('div');
  inner.style.cssText = 'position: absolute; left: 5px; top: 6px; width: 900px; height: 10px';
  frame.contentDocument!.body.append(inner);
  // Elements of other windows have no extensions of their own until they load them.
  const {boxInWindow} = Element.prototype;
  // `boxInWindow` calls `this.window()`, so the foreign element needs that method even when
  // `boxInWindow` itself is borrowed.
  Object.assign(inner, {window: Node.prototype.window});
  // The frame's 30 and 40 are added to the element's 5 and 6. In its own window the box is cut at
  // the frame's edge: 200 - 5 = 195.
  expect({...boxInWindow.call(inner, window)}).toEqual({x: 35, y: 46, width: 900, height: 10});
  expect({...boxInWindow.call(inner)}).toEqual({x: 5, y: 6, width: 195, height: 10});

  const element = document.body.createChild('div');
  element.positionAt(1, 2, frame);
  // The frame lies at 30, 40, so the offsets 1 and 2 give 31 and 42. Clearing both coordinates
  // also takes the position away again.
  expect([element.style.left, element.style.top, element.style.position]).toEqual(['31px', '42px', 'absolute']);
  element.positionAt(undefined, undefined);
  expect(element.getAttribute('style')).toBe('');
});

it('tests boxes with their edges', () => {
  const box = new AnchorBox(10, 20, 30, 40);
  // The far edges belong to the box: 10 + 30 = 40 and 20 + 40 = 60 are inside, 41 is outside.
  expect([box.contains(10, 20), box.contains(40, 60), box.contains(41, 60)]).toEqual([true, true, false]);
  expect(box.relativeTo(new AnchorBox(1, 2)).equals(new AnchorBox(9, 18, 30, 40))).toBe(true);
  expect(box.equals(null)).toBe(false);
});

it('invokes by click, Enter and Space, and consumes events', () => {
  const element = document.body.createChild('div');
  // Prevents the default for keys but not for clicks, so that both forms of `consume` are covered.
  const invoked = vi.fn((event: Event) => event.consume(event.type === 'keydown'));
  onInvokeElement(element, invoked);
  const later = vi.fn();
  element.addEventListener('keydown', later);
  const dispatch = (event: Event) => {
    element.dispatchEvent(event);
    return [event.defaultPrevented, event.handled];
  };
  const options = {bubbles: true, cancelable: true};
  expect(dispatch(new KeyboardEvent('keydown', {...options, key: ' '}))).toEqual([true, true]);
  expect(dispatch(new MouseEvent('click', options))).toEqual([false, true]);
  expect(dispatch(new KeyboardEvent('keydown', {...options, key: 'a'}))).toEqual([false, undefined]);
  // `later` hears just the letter a, because consuming the space also stops listeners on the same
  // element.
  expect([invoked.mock.calls.length, later.mock.calls.length]).toEqual([2, 1]);
});

it('treats an undefined condition as false when toggling classes', () => {
  const {classList} = document.body.createChild('div', 'a');
  classList.toggle('b', undefined);
  expect(classList.value).toBe('a');
  classList.toggle('a');
  classList.toggle('c', true);
  expect(classList.value).toBe('c');
});
