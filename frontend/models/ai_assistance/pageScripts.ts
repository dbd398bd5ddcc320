import type {StyleChange} from './ChangeManager.ts';

// These functions run in the page. They are sent as text, so they can only use their arguments and the page's globals.

/** The isolated world for agents' code. */
export const AI_WORLD_NAME = 'RorEzuvu AI assistance';
/** The binding through which code in the page requests style changes. */
export const AI_BINDING_NAME = '__quenfoldStyleCall';
/** Prefix of the classes that mark elements with changed styles. */
export const AI_CLASS_PREFIX = 'ai-style-change';

interface StyleCall extends Pick<StyleChange, 'className' | 'styles'> {
  element: Element;
  resolve(): void;
  reject(error: Error): void;
}

/** Defines `setElementStyles` for agents' code, and `quenfold`, through which the inspector answers its calls. */
export function defineStyleFunctions(bindingName: string, classPrefix: string): void {
  const page = globalThis as unknown as Record<string, unknown>;
  if (page.quenfold) {
    return;
  }
  const calls = new Map<number, StyleCall>();
  // The frame's style sheet doesn't apply in shadow trees.
  const shadowSheet = new CSSStyleSheet();
  let lastCall = 0;
  let lastClass = 0;
  const take = (id: number) => {
    const call = calls.get(id);
    calls.delete(id);
    return call;
  };
  page.quenfold = {
    getArgs: (id: number) => {
      const {className, styles} = calls.get(id) as StyleCall;
      return JSON.stringify({className, styles});
    },
    getElement: (id: number) => calls.get(id)?.element,
    setShadowSheet: (text: string) => shadowSheet.replaceSync(text),
    respond: (id: number, styleSheetText: string) => {
      const call = take(id);
      const root = call?.element.getRootNode();
      if (root instanceof ShadowRoot && !root.adoptedStyleSheets.includes(shadowSheet)) {
        shadowSheet.replaceSync(styleSheetText);
        root.adoptedStyleSheets.push(shadowSheet);
      }
      call?.resolve();
    },
    fail: (id: number, message: string) => take(id)?.reject(new Error(message)),
  };
  page.setElementStyles = (element: Element, styles: Record<string, string>) => {
    let className = [...element.classList].find(name => name.startsWith(classPrefix));
    while (!className) {
      const candidate = `${classPrefix}-${++lastClass}`;
      className = document.querySelector(`.${candidate}`) ? undefined : candidate;
    }
    element.classList.add(className);
    const marker = className;
    return new Promise<void>((resolve, reject) => {
      const id = ++lastCall;
      calls.set(id, {element, className: marker, styles, resolve, reject});
      (page[bindingName] as (payload: string) => void)(String(id));
    });
  };
}

/** Converts an object of the page to text. Repeated objects are left out, and elements are reduced to their tags. */
export function stringifyInPage(this: unknown): string {
  if (this instanceof Error) {
    return `Error: ${this.message}`;
  }
  const written = new Set<object>();
  return JSON.stringify(this, function replacer(this: unknown, key: string, value: unknown): unknown {
    if (typeof value === 'object' && value !== null) {
      if (written.has(value)) {
        return '(cycle)';
      }
      written.add(value);
    }
    if (value instanceof Element) {
      const name = value.tagName.toLowerCase();
      const id = value.id ? ` id="${value.id}"` : '';
      const classes = value.classList.length ? ` class="${value.classList}"` : '';
      return `<${name}${id}${classes}>${value.hasChildNodes() ? '...' : ''}</${name}>`;
    }
    if (this instanceof CSSStyleDeclaration && !Number.isNaN(Number(key))) {
      return undefined;
    }
    return value;
  });
}
