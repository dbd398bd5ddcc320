/*
 * Turns an element into a list of selectors, one entry for each kind that could be computed. The
 * constructor fixes the kinds, their order and the attributes to prefer; getSelectors then runs
 * the getter of each kind and drops the nulls. The getters go through #compute, which times them
 * and turns an exception into null. Except for CSS, they put the kind and a slash before their
 * selectors.
 */
import type {SelectorType} from '../../models/Schema.ts';
import type {ClientLogger} from '../Logger.ts';
import {type AccessibilityFunctions, ARIASelectorComputer} from './ARIASelector.ts';
import {computeCSSSelector} from './CSSSelector.ts';
import {computePierceSelector} from './PierceSelector.ts';
import {computeTextSelector} from './TextSelector.ts';
import {computeXPath} from './XPath.ts';

/**
 * The first one with a value wins, so an element with both data-testid and data-qa is described by
 * data-testid.
 */
const TEST_ATTRIBUTES = [
  'data-testid',
  'data-test',
  'data-qa',
  'data-cy',
  'data-test-id',
  'data-qa-id',
  'data-testing',
];

const order: SelectorType[] = ['aria', 'css', 'xpath', 'pierce', 'text'];
/**
 * With a custom attribute, the kinds that can use it come before aria and text, which ignore it.
 */
const orderWithAttribute: SelectorType[] = ['css', 'xpath', 'pierce', 'aria', 'text'];

/** Gives nodes numbers for the labels of timings. */
class NodeIdTable {
  readonly #ids = new WeakMap<Node, number>();
  #lastId = 0;

  getOrInsert(node: Node): number {
    // The counter rises only for a new node, so the first gets 1 and a repeated one keeps its
    // number.
    const id = this.#ids.get(node) ?? ++this.#lastId;
    this.#ids.set(node, id);
    return id;
  }
}

/** Finds selectors of different kinds for an element, the most durable kind first. */
export class SelectorComputer {
  readonly #ariaComputer: ARIASelectorComputer | null;
  readonly #logger: ClientLogger;
  readonly #attributes: string[];
  readonly #types: SelectorType[];
  readonly #nodeIds = new NodeIdTable();

  /** Without accessibility functions there are no ARIA selectors. */
  constructor(
    accessibility: AccessibilityFunctions | null,
    logger: ClientLogger,
    customAttribute = '',
    typesToRecord: readonly SelectorType[] = order,
  ) {
    this.#ariaComputer = accessibility && new ARIASelectorComputer(accessibility);
    this.#logger = logger;
    this.#attributes = customAttribute ? [customAttribute, ...TEST_ATTRIBUTES] : TEST_ATTRIBUTES;
    // The order comes from the lists above, not from the caller: ['text', 'css'] gives css, then
    // text.
    this.#types = (customAttribute ? orderWithAttribute : order).filter(type => typesToRecord.includes(type));
  }

  getSelectors(element: Element): string[][] {
    // Called as members of this record, unbound methods would get the record as their this and
    // fail at #compute.
    const compute: Record<SelectorType, (element: Element) => string[] | null> = {
      aria: this.getARIASelector.bind(this),
      css: this.getCSSSelector.bind(this),
      xpath: this.getXPathSelector.bind(this),
      pierce: this.getPierceSelector.bind(this),
      text: this.getTextSelector.bind(this),
    };
    return this.#types.map(type => compute[type](element)).filter(selector => selector !== null);
  }

  /** If one kind fails, the step still gets the others. */
  #compute(label: string, element: Element, action: () => string[] | null): string[] | null {
    return this.#logger.timed(`${label}: ${this.#nodeIds.getOrInsert(element)} ${element.nodeName}`, () => {
      try {
        return action();
      } catch (error) {
        // The ARIA search throws when a page is too large for it, so an error here just means one
        // kind less.
        this.#logger.log(error);
        return null;
      }
    });
  }

  getCSSSelector(element: Element): string[] | null {
    return this.#compute('getCSSSelector', element, () => computeCSSSelector(element, this.#attributes));
  }

  getXPathSelector(element: Element): string[] | null {
    return this.#compute('getXPathSelector', element, () => {
      const path = computeXPath(element, this.#attributes);
      return path ? [`xpath/${path}`] : null;
    });
  }

  getPierceSelector(element: Element): string[] | null {
    return this.#compute(
      'getPierceSelector',
      element,
      () => computePierceSelector(element, this.#attributes)?.map(selector => `pierce/${selector}`) ?? null,
    );
  }

  getARIASelector(element: Element): string[] | null {
    return this.#compute(
      'getARIASelector',
      element,
      () => this.#ariaComputer?.compute(element)?.map(selector => `aria/${selector}`) ?? null,
    );
  }

  getTextSelector(element: Element): string[] | null {
    return this.#compute('getTextSelector', element, () => {
      const text = computeTextSelector(element);
      return text ? [`text/${text}`] : null;
    });
  }
}
