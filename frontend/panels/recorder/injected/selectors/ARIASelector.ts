import {type AccessibleTraits, traitsTest} from './ARIACandidates.ts';
import {lastingName} from './lastingTraits.ts';
import {elementsWithin, parentThroughShadow} from './tree.ts';

/** As the browser's command line provides them. Each call takes the longer the larger the page is. */
export interface AccessibilityFunctions {
  getAccessibleName(node: Node): string;
  getAccessibleRole(node: Node): string;
}

/**
 * A call visits most elements of the page. With so many visits, one selector takes about as long as the user doesn't
 * notice. So a large page gets fewer calls, and a very large one none.
 */
const MAX_VISITS = 5000;
/** For pages where each visit takes long, in milliseconds. */
const MAX_TIME = 1000;
/** Up to so many elements are all asked for their traits, if none of the likely ones has them. */
const FEW_ELEMENTS = 500;

const countElements = () => document.getElementsByTagName('*').length;

/** The elements that have the given name, role, or both, in the scope and its shadow trees. */
export function* queryByARIA(
  scope: Node,
  traits: Partial<AccessibleTraits>,
  accessibility: AccessibilityFunctions,
  like?: Element,
) {
  const {name, role} = traits;
  const hasTraits = (element: Element) =>
    (!role || accessibility.getAccessibleRole(element) === role) &&
    (!name || accessibility.getAccessibleName(element) === name);
  const isLikely = traitsTest(traits, like);
  let isFound = false;
  for (const element of elementsWithin(scope)) {
    if (isLikely(element) && hasTraits(element)) {
      isFound = true;
      yield element;
    }
  }
  if (!isFound && countElements() <= FEW_ELEMENTS) {
    for (const element of elementsWithin(scope)) {
      if (!isLikely(element) && hasTraits(element)) {
        yield element;
      }
    }
  }
}

const roleSelector = (role: string) => `[role="${role}"]`;

/** Remembers the answers, and throws when further ones would hold up the page. */
function withinLimit(functions: AccessibilityFunctions): AccessibilityFunctions {
  const end = performance.now() + MAX_TIME;
  const visits = countElements();
  let remaining = MAX_VISITS;
  const limited = (ask: (node: Node) => string) => {
    const answers = new Map<Node, string>();
    return (node: Node) => {
      let answer = answers.get(node);
      if (answer === undefined) {
        remaining -= visits;
        if (remaining < 0 || performance.now() > end) {
          throw new Error('The page is too large for a search by accessible names');
        }
        answer = ask(node);
        answers.set(node, answer);
      }
      return answer;
    };
  };
  return {
    getAccessibleName: limited(functions.getAccessibleName),
    getAccessibleRole: limited(functions.getAccessibleRole),
  };
}

export class ARIASelectorComputer {
  readonly #functions: AccessibilityFunctions;

  constructor(functions: AccessibilityFunctions) {
    this.#functions = functions;
  }

  /**
   * Describes the element alone, or else within the nearest ancestor that makes the selector unique. Throws if that
   * would take too long.
   */
  compute(element: Element): string[] | null {
    const accessibility = withinLimit(this.#functions);
    const hasTraits = (node: Node) => accessibility.getAccessibleName(node) || accessibility.getAccessibleRole(node);
    if (!hasTraits(element)) {
      return null;
    }
    let selector = resolve([element], false, accessibility);
    for (let node = parentThroughShadow(element); node && !selector; node = parentThroughShadow(node)) {
      // An element that only groups others has no traits to tell.
      const isPlain = node instanceof Element && ['div', 'span'].includes(node.localName) && !node.attributes.length;
      if (!isPlain && hasTraits(node)) {
        selector = resolve([node, element], true, accessibility);
      }
    }
    return selector;
  }
}

function resolve(chain: Node[], allowRoleOnly: boolean, accessibility: AccessibilityFunctions): string[] | null {
  const selector: string[] = [];
  let scope: Node = document;
  for (const node of chain) {
    const onlyOne = (traits: Partial<AccessibleTraits>) => {
      const matches = queryByARIA(scope, traits, accessibility, node instanceof Element ? node : undefined);
      const first = matches.next();
      return first.done || !matches.next().done ? null : first.value;
    };
    const name = lastingName(node, accessibility.getAccessibleName(node));
    let found = name ? onlyOne({name}) : null;
    let part = name;
    if (!found) {
      const role = accessibility.getAccessibleRole(node);
      if (allowRoleOnly && role) {
        found = onlyOne({role});
        part = roleSelector(role);
      }
      if (!found && name && role) {
        found = onlyOne({name, role});
        part = name + roleSelector(role);
      }
    }
    if (!found) {
      return null;
    }
    selector.push(part);
    scope = found;
  }
  return selector;
}
