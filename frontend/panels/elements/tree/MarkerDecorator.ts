/*
 * Turns the markers set on DOM nodes into the coloured dots and tooltip beside a tree row.
 * buildDecorations() walks the markers of a node and its descendants, finds the registration for
 * each marker name and asks its decorator for a title and a colour. Some markers have a fixed
 * look, while the pseudo-state one is computed from the node and may yield nothing. Markers
 * without a registration are ignored.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';

const UIStrings = {
  domBreakpoint: 'DOM Breakpoint',
  elementIsHidden: 'Element is hidden',
  elementStateS: 'Element state: {PH1}',
  children: 'Children:',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/MarkerDecorator', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export interface MarkerDecoration {
  title: string;
  color: string;
}

export interface MarkerDecorator {
  /**
   * Null means that the marker gives this node no dot and no tooltip line.
   */
  decorate(node: DOMNode): MarkerDecoration | null;
}

export interface MarkerDecoratorRegistration {
  marker: string;
  /**
   * Optional because only GenericDecorator reads the title and colour from here; a decorator that
   * computes its own can leave both out.
   */
  title?: () => string;
  color?: string;
  decorator(): MarkerDecorator;
}

export class GenericDecorator implements MarkerDecorator {
  readonly #decoration: MarkerDecoration;

  constructor({marker, title, color}: MarkerDecoratorRegistration) {
    if (!title || !color) {
      throw new Error(`Generic decorator requires a color and a title: ${marker}`);
    }
    // The title is a function until this point, so the localized string is looked up when a
    // decorator is created, not when the marker is registered.
    this.#decoration = {title: title(), color};
  }

  decorate(): MarkerDecoration {
    return this.#decoration;
  }
}

export class PseudoStateMarkerDecorator implements MarkerDecorator {
  decorate(node: DOMNode): MarkerDecoration | null {
    const states = node.domModel().cssModel().pseudoState(node);
    // The states hover and focus give "Element state: :hover, :focus".
    const title = i18nString(UIStrings.elementStateS, {PH1: states.map(state => `:${state}`).join(', ')});
    return states.length ? {title, color: 'var(--sys-color-orange-bright)'} : null;
  }
}

function generic(marker: string, title: () => string, color: string): MarkerDecoratorRegistration {
  const registration: MarkerDecoratorRegistration = {
    marker,
    title,
    color,
    // The closure refers to the registration that contains it, which works because it runs only
    // after the constant has been assigned.
    decorator: () => new GenericDecorator(registration),
  };
  return registration;
}

export function getRegisteredDecorators(): MarkerDecoratorRegistration[] {
  return [
    generic('breakpoint-marker', i18nLazyString(UIStrings.domBreakpoint), 'var(--sys-color-primary-bright)'),
    generic('hidden-marker', i18nLazyString(UIStrings.elementIsHidden), 'var(--sys-color-neutral-bright)'),
    {marker: 'pseudo-state-marker', decorator: () => new PseudoStateMarkerDecorator()},
  ];
}

/** The dots for a node's markers, and for those below it while its row is collapsed. Null when there are none. */
export function buildDecorations(node: DOMNode, expanded: boolean): HTMLElement | null {
  const own: MarkerDecoration[] = [];
  const below: MarkerDecoration[] = [];
  node.traverseMarkers((marked, marker) => {
    const registration = getRegisteredDecorators().find(each => each.marker === marker);
    const decoration = registration?.decorator().decorate(marked);
    if (decoration) {
      (marked === node ? own : below).push(decoration);
    }
  });
  // Markers that exist only below an expanded row give no dots on it, since they count for a row
  // only while it is collapsed.
  if (!own.length && (expanded || !below.length)) {
    return null;
  }
  const element = document.createElement('div');
  const addDots = (decorations: MarkerDecoration[], className: string): void => {
    // The set merges equal colours into one dot, while the tooltip still lists each title.
    for (const color of new Set(decorations.map(each => each.color))) {
      // Counted before the new dot is added, and across both calls of addDots: the first dot gets
      // 0px, the second 3px and the third 6px, so own and descendant dots don't cover each other
      // completely.
      const marginLeft = `${3 * element.childElementCount}px`;
      Object.assign(element.createChild('div', className).style, {backgroundColor: color, marginLeft});
    }
  };
  addDots(own, 'elements-gutter-decoration');
  addDots(expanded ? [] : below, 'elements-gutter-decoration elements-has-decorated-children');
  const lines = own.map(({title}) => title);
  // The tooltip names descendant markers even while the row is expanded and their dots are left
  // out.
  if (below.length) {
    lines.push(i18nString(UIStrings.children), ...below.map(({title}) => `  ${title}`));
  }
  element.title = lines.join('\n');
  ARIAUtils.setLabel(element, element.title);
  return element;
}
