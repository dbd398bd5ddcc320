// Runs in the inspected page during a replay: finds elements, and does what input events can't do.
import type {JSONValue, Selector, WaitForElementStep} from '../models/Schema.ts';
import {type Aim, aimAt, ClickGuard, isVeiled, measurable, nextMoveReaches} from './aim.ts';
import {type Difference, selectDifference} from './selectDifference.ts';
import {type AccessibilityFunctions, queryByARIA} from './selectors/ARIASelector.ts';
import {isTextOf, queryByText} from './selectors/TextSelector.ts';
import {deepQuerySelectorAll, isShown} from './selectors/tree.ts';

let accessibility: AccessibilityFunctions | null = null;

const POLL_DELAY = 30;
/** Between two looks at an element of a hidden page, which draws no frames. */
const FRAME_TIME = 100;
const MAX_MOVING_FRAMES = 60;
const MAX_MOVING_TIME = 3000;
/** For a movement of the mouse to arrive, in milliseconds. It comes with the next frame. */
const MAX_MOUSE_DELAY = 300;

/** The state that an element must reach before a step acts on it. */
export type Readiness = 'attached' | 'visible' | 'enabled';

function queryPart(scope: Node, part: string): Iterable<Element> {
  const [, kind, rest] = /^(aria|xpath|pierce|text)\/(.*)$/s.exec(part) ?? ['', 'css', part];
  switch (kind) {
    case 'aria': {
      const [, name, role] = /^(.*?)(?:\[role="([^"]*)"\])?$/s.exec(rest) ?? [];
      return accessibility ? queryByARIA(scope, {name, role}, accessibility) : [];
    }
    case 'xpath': {
      const found = document.evaluate(rest, scope, null, XPathResult.ORDERED_NODE_SNAPSHOT_TYPE);
      const nodes = Array.from({length: found.snapshotLength}, (_, index) => found.snapshotItem(index));
      return nodes.filter(node => node instanceof Element);
    }
    case 'pierce':
      return deepQuerySelectorAll(scope, rest);
    case 'text':
      return queryByText(scope, rest);
    default:
      return (scope as ParentNode).querySelectorAll(rest);
  }
}

function* query(selector: Selector, scope: Node = document): Generator<Element> {
  const [part, ...rest] = [selector].flat();
  if (part === undefined) {
    return;
  }
  for (const element of queryPart(scope, part)) {
    if (rest.length) {
      yield* query(rest, element.shadowRoot ?? element);
    } else {
      yield element;
    }
  }
}

const kindOf = (selector: Selector) => /^(aria|text|xpath)\//.exec([selector].flat().at(-1) ?? '')?.[1] ?? 'css';

/** Its text is what the user writes. */
const isField = (element: Element) =>
  element.matches('input, select, textarea') || (element as HTMLElement).isContentEditable;

/** False if it tells only the place or the role, as for the first item of a list. */
const hasName = (selector: Selector) => /^(text\/|aria\/(?!\[role=))/.test([selector].flat().at(-1) ?? '');

const textIn = (selector: Selector) => /^text\/(.*)$/s.exec([selector].flat().at(-1) ?? '')?.[1];

function findOne(selector: Selector): Element | undefined {
  const text = textIn(selector);
  if (text === undefined) {
    return query(selector).next().value ?? undefined;
  }
  const shown = [...query(selector)].filter(isShown);
  return shown.find(element => isTextOf(element, text)) ?? shown[0];
}

/** Finds also what stands beside the element, such as the other items of its list. Nothing if the selector is invalid. */
function queryBeside(selector: Selector): Element[] {
  try {
    return [...query([selector].flat().map(part => part.replace(/:nth-of-type\(\d+\)|\[\d+\]/g, '')))];
  } catch {
    return [];
  }
}

/** The select whose choice the element shows, if any. The select's field may be beside the element, invisible meanwhile. */
function selectShownBy(element: Element): Element | null {
  const select = '[role=combobox], [role=listbox][aria-expanded]';
  // These show no choice, although they may be within a select or around one.
  const other = 'label, [role=option]';
  // Not further out, because a row with an empty select also has the same text as the name in it.
  const aroundField = ':has(> [role=combobox], > * > [role=combobox])';
  const nearest = element.closest(`${select}, ${other}, ${aroundField}`);
  if (!nearest || nearest.matches(select)) {
    return nearest;
  }
  const isVisible = (field: Element) => field.checkVisibility({opacityProperty: true, visibilityProperty: true});
  const showsChoice =
    !nearest.matches(other) &&
    nearest.textContent.trim() === element.textContent.trim() &&
    !isVisible(nearest.querySelector('[role=combobox]')!);
  return showsChoice ? nearest : null;
}

const isBefore = (element: Element, other: Element) =>
  Boolean(element.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING);

/**
 * The element, or if it has another text than was recorded, the one beside it that has it now. But times, dates and prices
 * move on by themselves: if a select further up has come to show the recorded one, the place counts.
 */
function orMoved(element: Element | undefined, selectors: Selector[]): Element | undefined {
  const text = selectors.map(textIn).find(Boolean);
  if (!text || (element && (isField(element) || isTextOf(element, text)))) {
    return element;
  }
  const places = selectors.filter(selector => ['css', 'xpath'].includes(kindOf(selector)));
  const [items = [], ...others] = places.map(queryBeside).filter(({length}) => length);
  const hasMoved = (item: Element) =>
    isTextOf(item, text) && isShown(item) && others.every(elements => elements.includes(item));
  const moved = items.find(hasMoved);
  const select = moved && /\d/.test(text) && selectShownBy(moved);
  // If nothing is found, another selector may still lead to the place: an empty select looks different.
  const isOtherSelect =
    select && (!element || (![null, select].includes(selectShownBy(element)) && isBefore(select, element)));
  return isOtherSelect ? element : (moved ?? element);
}

/**
 * While the page still shows something else, another element may have the same place or the same name. So both have to
 * lead to the element. Without a name, each way to its place has to.
 */
function isAgreed(element: Element, selectors: Selector[], finds: (selector: Selector) => boolean): boolean {
  const ofKind = (kind: string) => selectors.filter(selector => kindOf(selector) === kind);
  const places = [ofKind('css'), ofKind('xpath')].filter(({length}) => length);
  const names = [accessibility ? ofKind('aria') : [], isField(element) ? [] : ofKind('text')].find(
    ({length}) => length,
  );
  return names
    ? names.some(finds) && (!places.length || places.flat().some(finds))
    : places.every(selectors => selectors.some(finds));
}

function isReady(element: Element, readiness: Readiness): boolean {
  if (readiness === 'attached') {
    return true;
  }
  if (readiness === 'enabled' && element.matches(':disabled')) {
    return false;
  }
  return isShown(element);
}

const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));

/** A hidden page gets no animation frames. A busy one gets them late, and nothing moves before. */
const nextFrame = () => (document.hidden ? pause(FRAME_TIME) : new Promise(requestAnimationFrame));

/** Waits until the element stops moving, but not for long: some never do. */
async function waitForRest(element: Element): Promise<void> {
  const timeIsUp = pause(MAX_MOVING_TIME).then(() => true);
  let last = '';
  for (let frame = 0; frame < MAX_MOVING_FRAMES; frame++) {
    const now = JSON.stringify(element.getBoundingClientRect());
    if (now === last || (await Promise.race([nextFrame(), timeIsUp])) === true) {
      return;
    }
    last = now;
  }
}

/** Null when nothing was found in time. */
async function until<T>(timeout: number, find: () => T | null | undefined): Promise<T | null> {
  const end = performance.now() + timeout;
  for (;;) {
    const start = performance.now();
    const found = find();
    const now = performance.now();
    if (found || now >= end) {
      return found ?? null;
    }
    // If searching takes long, pause longer too, so that the page has time to make progress.
    await pause(Math.min(Math.max(POLL_DELAY, 2 * (now - start)), end - now));
  }
}

function hasProperties(value: unknown, expected: JSONValue): boolean {
  return typeof expected === 'object' && expected !== null
    ? typeof value === 'object' &&
        value !== null &&
        Object.entries(expected).every(([name, member]) => hasProperties(Reflect.get(value, name), member))
    : value === expected;
}

const comparisons = {
  '>=': (found: number, count: number) => found >= count,
  '==': (found: number, count: number) => found === count,
  '<=': (found: number, count: number) => found <= count,
};

function setValue(element: HTMLInputElement | HTMLSelectElement, value: string): void {
  element.value = value;
  element.dispatchEvent(new Event('input', {bubbles: true, composed: true}));
  element.dispatchEvent(new Event('change', {bubbles: true}));
}

const typedFields = ['text', 'search', 'url', 'tel', 'email', 'password', 'number'];

/** False for fields without text input, such as sliders, and when the page has moved the focus elsewhere. */
const takesTyping = (field: HTMLInputElement) =>
  typedFields.includes(field.type) && (field.getRootNode() as Document | ShadowRoot).activeElement === field;

/** `typed`: as a text, for which pages expect keys, too. `unready`: the step has to find the field once more. */
export type FillResult = 'filled' | 'typed' | Difference | 'unready' | 'no-option';

async function enter(element: Element, value: string, timeout: number, mostOthers: number): Promise<FillResult> {
  (element as HTMLElement).focus();
  if (element instanceof HTMLSelectElement) {
    const hasOption = () => [...element.options].some(option => option.value === value);
    if (!(await until(timeout, hasOption))) {
      return 'no-option';
    }
    setValue(element, value);
    return 'filled';
  }
  if (element instanceof HTMLInputElement && !takesTyping(element)) {
    setValue(element, value);
    return 'filled';
  }
  if (!(element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement)) {
    // Rich-text editors ignore some commands of scripts.
    const difference = await selectDifference(element, value, mostOthers);
    if (!difference) {
      // Saved by an earlier replay. The page may wait for input all the same, as with a button to save it.
      element.dispatchEvent(new InputEvent('input', {bubbles: true, composed: true}));
    }
    return difference ?? 'filled';
  }
  element.select();
  // As if typed, so that the page hears of it in the usual way.
  const typed = value ? document.execCommand('insertText', false, value) : document.execCommand('delete');
  if (!typed && element instanceof HTMLInputElement && element.value !== value) {
    setValue(element, value);
  }
  return 'typed';
}

let guard: ClickGuard | undefined;
let mouseMove: Promise<boolean> | undefined;

const client = {
  /**
   * The selectors compete: the first element that is ready wins, if `isPatient` only one that they agree on. Otherwise,
   * an item of a list is also found where it has moved to.
   */
  findElement: (
    selectors: Selector[],
    readiness: Readiness,
    timeout: number,
    isPatient = false,
  ): Promise<Element | null> =>
    until(timeout, () => {
      const errors: unknown[] = [];
      const found = new Map<Selector, Element | undefined>();
      const find = (selector: Selector): Element | undefined => {
        if (!found.has(selector)) {
          found.set(selector, undefined);
          try {
            const isExact = hasName(selector) || (isPatient && kindOf(selector) !== 'aria');
            const element = findOne(selector);
            found.set(selector, isExact ? element : orMoved(element, selectors));
          } catch (error) {
            errors.push(error);
          }
        }
        return found.get(selector);
      };
      for (const selector of selectors) {
        const element = find(selector);
        if (
          element &&
          isReady(element, readiness) &&
          (!isPatient || isAgreed(element, selectors, other => find(other) === element))
        ) {
          return element;
        }
      }
      if (errors.length === selectors.length) {
        throw errors[0];
      }
      return null;
    }),

  async aimAt(element: Element, offset: {x: number; y: number} | null): Promise<Aim> {
    await waitForRest(element);
    return aimAt(element, offset);
  },

  measurable,

  expectMouse(element: Element): void {
    mouseMove = nextMoveReaches(element);
  },

  hasMouse: async (): Promise<boolean> => Boolean(await Promise.race([mouseMove, pause(MAX_MOUSE_DELAY)])),

  guardClick(element: Element): void {
    guard = new ClickGuard(element);
  },

  endGuard: (): string => guard?.end() ?? '',

  async isVeiled(field: Element): Promise<boolean> {
    // A veil that the last click has asked for without a delay comes first.
    await new Promise(resolve => setTimeout(resolve));
    await waitForRest(field);
    return isVeiled(field);
  },

  async fill(element: Element, value: string, timeout: number, mostOthers: number): Promise<FillResult> {
    // Many editors can be edited only once their text is loaded.
    const takesText = element.isConnected && !element.matches('[contenteditable="false"]');
    return takesText ? enter(element, value, timeout, mostOthers) : 'unready';
  },

  scroll(element: Element | null, x: number, y: number): void {
    (element ?? window).scrollTo({left: x, top: y, behavior: 'instant'});
  },

  async waitForElements(step: WaitForElementStep, timeout: number): Promise<boolean> {
    const {selectors, operator = '>=', count = 1, visible = true, attributes = {}, properties = {}} = step;
    const isAsExpected = (element: Element) =>
      Object.entries(attributes).every(([name, value]) => element.getAttribute(name) === value) &&
      hasProperties(element, properties);
    const found = await until(timeout, () => {
      const elements = selectors.map(selector => [...query(selector)]).find(({length}) => length) ?? [];
      return (comparisons[operator](elements.length, count) && elements.every(isAsExpected)) === visible;
    });
    return Boolean(found);
  },
};
export type ReplayClient = typeof client;

/** Without accessibility functions, ARIA selectors find nothing. */
export default function makeReplayClient(functions: AccessibilityFunctions | null): ReplayClient {
  accessibility = functions;
  return client;
}
