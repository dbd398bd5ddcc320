/*
 * Inspects a rendered page for faults that a user would see or feel, and returns them as readable
 * lines, so that an empty list means that nothing was found. Elements are gathered through shadow
 * trees, reduced to the visible ones, and measured by computed colours and client boxes. Walks
 * upwards follow slots and shadow hosts, so that backgrounds, clipping and disabled states are
 * found where they take effect on screen. The search for unreachable controls moves the real
 * focus.
 */
import {parse} from '#core/common/color/Color.ts';
import {blendColors, contrastRatio, type RGBA} from '#core/common/color/ColorUtils.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';

const CONTROLS = 'button, input:not([readonly]), a[href], x-link, [role="button"]:not(label)';

/**
 * Leaves out the root itself, and also elements hidden by the visibility property, which
 * checkVisibility() ignores by default.
 */
const visibleElements = (root: Element): Element[] =>
  [...deepElements(root)].filter(element => element.checkVisibility({visibilityProperty: true}));

/** What a look at the page would find wrong: texts and icons that are faint, texts that are cut or covered. */
export function findFaults(root: Element): string[] {
  const elements = visibleElements(root);
  const texts = elements.flatMap(textsOf);
  // Texts need a contrast of 4.5, icons only 3.
  return [
    ...texts.flatMap(text => [...findFaint(text.element, text.name, 4.5), ...findCut(text)]),
    ...elements
      .filter(({localName}) => localName === 'rorezuvu-icon')
      .flatMap(icon => findFaint(icon, nameOf(icon), 3)),
    ...findOverlaps(texts),
  ];
}

/**
 * One box of a text; a text that wraps over three lines gives three of these with the same name.
 */
interface ShownText {
  element: Element;
  name: string;
  box: DOMRect;
}

/**
 * The root is added by hand because deepElements() yields only what is below it.
 */
export function hasOpenPopUp(root: Element): boolean {
  return [root, ...deepElements(root)].some(element => element.matches(':modal, :popover-open'));
}

/** All below the root, also in shadow trees. */
export function* deepElements(root: Element | ShadowRoot): Generator<Element> {
  if (root instanceof Element && root.shadowRoot) {
    yield* deepElements(root.shadowRoot);
  }
  for (const child of root.children) {
    yield child;
    yield* deepElements(child);
  }
}

/**
 * The parent as rendered: a slotted element continues at its slot, and the top of a shadow tree at
 * its host. Null above the document element ends the walk.
 */
const parentOf = (element: Element): Element | null => {
  const parent = element.assignedSlot ?? element.parentNode;
  return parent instanceof ShadowRoot ? parent.host : parent instanceof Element ? parent : null;
};

function* selfAndAncestors(element: Element): Generator<Element> {
  for (let current: Element | null = element; current; current = parentOf(current)) {
    yield current;
  }
}

function textsOf(element: Element): ShownText[] {
  return [...element.childNodes].flatMap(node => {
    // Only direct text nodes count, so a text is reported for its innermost element and not again
    // for each ancestor.
    if (!(node instanceof Text) || !node.data.trim() || element.localName === 'style') {
      return [];
    }
    const range = new Range();
    range.selectNodeContents(node);
    return [...range.getClientRects()].map(box => ({element, name: node.data.trim(), box}));
  });
}

const nameOf = (element: Element): string =>
  `${element.localName} ${element.getAttribute('name') ?? element.getAttribute('title') ?? element.className}`;
/**
 * Ancestors count too, so a control in a disabled fieldset is disabled.
 */
const isDisabled = (element: Element): boolean =>
  [...selfAndAncestors(element)].some(
    ancestor => ancestor.ariaDisabled === 'true' || (ancestor as {disabled?: boolean}).disabled === true,
  );

function colorOf(text: string): RGBA {
  return parse(text)!.asLegacyColor().rgba();
}

function findFaint(element: Element, name: string, least: number): string[] {
  if (isDisabled(element)) {
    return [];
  }
  const {color, forcedColorAdjust} = getComputedStyle(element) as CSSStyleDeclaration & {forcedColorAdjust: string};
  // Under forced colours the browser lays the page's ground behind each text that leaves its colours to it.
  const hasOwnGround = matchMedia('(forced-colors: active)').matches && forcedColorAdjust !== 'none' && least > 3;
  // Starts transparent, unless the browser supplies the ground itself.
  let ground = hasOwnGround ? colorOf(getComputedStyle(document.body).backgroundColor) : ([0, 0, 0, 0] as RGBA);
  for (const ancestor of selfAndAncestors(element)) {
    // Goes from the element outwards, laying what is gathered so far over the next background. An
    // opaque background therefore hides all those further out.
    ground = blendColors(ground, colorOf(getComputedStyle(ancestor).backgroundColor));
  }
  const contrast = contrastRatio(colorOf(color), ground);
  // The comparison uses the unrounded value: a text with 4.46 is reported, although the message
  // says 4.5.
  return contrast < least ? [`${name}: contrast ${contrast.toFixed(1)}`] : [];
}

function findCut({element, name, box}: ShownText): string[] {
  const isCut = [...selfAndAncestors(element)].some(ancestor => {
    const clip = ancestor.getBoundingClientRect();
    // The horizontal value also reveals boxes that hide or scroll only vertically, as their
    // visible overflowX computes to auto.
    const isClipping = getComputedStyle(ancestor).overflowX !== 'visible';
    // Allows for rounding: 1 pixel at the sides, 2 at the bottom.
    return isClipping && (box.left < clip.left - 1 || box.right > clip.right + 1 || box.bottom > clip.bottom + 2);
  });
  return isCut ? [`${name}: cut`] : [];
}

function findOverlaps(texts: ShownText[]): string[] {
  // Boxes must share more than 1 pixel across and more than 4 down. Lines from 0 to 18 and from 15
  // to 33 share 3 and pass.
  const overlap = (a: ShownText, b: ShownText): boolean =>
    Math.min(a.box.right, b.box.right) - Math.max(a.box.left, b.box.left) > 1 &&
    Math.min(a.box.bottom, b.box.bottom) - Math.max(a.box.top, b.box.top) > 4;
  // Compares each text only with later ones, so a pair is reported once.
  return texts.flatMap((text, i) =>
    texts
      .slice(i + 1)
      .filter(other => overlap(text, other))
      .map(other => `${text.name} lies over ${other.name}`),
  );
}

/** The controls that the Tab key doesn't come to. */
export function findUnreachable(root: Element): string[] {
  return visibleElements(root)
    .filter((element): element is HTMLElement => element.matches(CONTROLS) && !isDisabled(element))
    .filter(control => {
      control.focus();
      // A negative tabIndex still allows focus by script, hence both checks. The active element is
      // sought through shadow roots, where the document would name only the host.
      return control.tabIndex < 0 || deepActiveElement(document) !== control;
    })
    .map(control => `${nameOf(control)}: out of reach`);
}
