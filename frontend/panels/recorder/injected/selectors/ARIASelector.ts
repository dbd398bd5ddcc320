import {elementsWithin, parentThroughShadow} from './tree.ts';

/** As the browser's command line provides them. */
export interface AccessibilityFunctions {
  getAccessibleName(node: Node): string;
  getAccessibleRole(node: Node): string;
}

interface Entry {
  name: string;
  role: string;
}

/** The elements that have the given name, role, or both, in the scope and its shadow trees. */
export function* queryByARIA(scope: Node, {name, role}: Partial<Entry>, accessibility: AccessibilityFunctions) {
  for (const element of elementsWithin(scope)) {
    if (
      (!role || accessibility.getAccessibleRole(element) === role) &&
      (!name || accessibility.getAccessibleName(element) === name)
    ) {
      yield element;
    }
  }
}

const roleSelector = (role: string) => `[role="${role}"]`;

export class ARIASelectorComputer {
  readonly #accessibility: AccessibilityFunctions;

  constructor(accessibility: AccessibilityFunctions) {
    this.#accessibility = accessibility;
  }

  /** Describes the element alone, or else within the nearest ancestor that makes the selector unique. */
  compute(element: Element): string[] | null {
    let own: Entry | null = null;
    for (let node: Node | null = element; node; node = parentThroughShadow(node)) {
      const entry = {
        name: this.#accessibility.getAccessibleName(node),
        role: this.#accessibility.getAccessibleRole(node),
      };
      if (entry.name || entry.role) {
        const selector = own ? this.#resolve([entry, own], true) : this.#resolve([entry], false);
        if (selector) {
          return selector;
        }
        own ??= entry;
      } else if (!own) {
        return null;
      }
    }
    return null;
  }

  #resolve(chain: Entry[], allowRoleOnly: boolean): string[] | null {
    const selector: string[] = [];
    let scope: Node = document;
    for (const {name, role} of chain) {
      let found = name ? this.#onlyOne(scope, {name}) : null;
      let part = name;
      if (!found && allowRoleOnly && role) {
        found = this.#onlyOne(scope, {role});
        part = roleSelector(role);
      }
      if (!found && name && role) {
        found = this.#onlyOne(scope, {name, role});
        part = name + roleSelector(role);
      }
      if (!found) {
        return null;
      }
      selector.push(part);
      scope = found;
    }
    return selector;
  }

  #onlyOne(scope: Node, wanted: Partial<Entry>): Element | null {
    const matches = queryByARIA(scope, wanted, this.#accessibility);
    const first = matches.next();
    return first.done || !matches.next().done ? null : first.value;
  }
}
