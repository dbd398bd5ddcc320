import type {SyntaxNode} from '@lezer/common';
import * as i18n from '#core/i18n/i18n.ts';
import * as ASTUtils from '#core/sdk/css/ASTUtils.ts';
import {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import type {BottomUpTreeMatching, DeclarationTree, Match} from '#core/sdk/css/CSSPropertyParser.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {TracingContext} from './TracingContext.ts';

const UIStrings = {
  /** @example {margin} PH1 */
  cssPropertyName: '`CSS` property name: {PH1}',
  /** @example {10px} PH1 */
  cssPropertyValue: '`CSS` property value: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/values/Renderer', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const TRACKED = {
  change: true,
  keydown: 'ArrowLeft|ArrowUp|PageUp|Home|PageDown|ArrowRight|ArrowDown|End|Space|Tab|Enter|Escape',
};

/** The swatches ("color") and angle editors ("angle") of a rendering, in their order. */
export type CSSControls = Map<'color' | 'angle', HTMLElement[]>;

export interface Rendering {
  nodes: Node[];
  cssControls: CSSControls;
}

export interface MatchRenderer<M extends Match = Match> {
  readonly matchType: abstract new (...args: never[]) => M;
  render(match: M, context: RenderingContext): Node[];
}

/** The base of the renderers of one match class. `host` is whatever the renderer works for. */
export function rendererBase<M extends Match, Host = void>(matchType: abstract new (...args: never[]) => M) {
  abstract class RendererBase implements MatchRenderer<M> {
    readonly matchType = matchType;
    readonly host: Host;

    constructor(host: Host) {
      this.host = host;
    }

    abstract render(match: M, context: RenderingContext): Node[];
  }
  return RendererBase;
}

export interface RenderingContext {
  readonly ast: DeclarationTree;
  readonly property: CSSProperty | null;
  readonly renderers: ReadonlyMap<unknown, MatchRenderer>;
  readonly matchedResult: BottomUpTreeMatching;
  readonly cssControls?: CSSControls;
  readonly tracing?: TracingContext;
}

/** Lets the renderer of an enclosing function find the control. */
export function addControl({cssControls}: RenderingContext, name: 'color' | 'angle', control: HTMLElement): void {
  cssControls?.set(name, [...(cssControls.get(name) ?? []), control]);
}

/** Passes the controls of a nested rendering to the enclosing one. */
export function adoptControls(context: RenderingContext, {nodes, cssControls}: Rendering): Node[] {
  for (const [name, controls] of cssControls) {
    for (const control of controls) {
      addControl(context, name, control);
    }
  }
  return nodes;
}

function createRenderingContext(
  matchedResult: BottomUpTreeMatching,
  property: unknown,
  renderers: readonly MatchRenderer[],
  tracing?: TracingContext,
): RenderingContext {
  return {
    ast: matchedResult.ast,
    property: property instanceof CSSProperty ? property : null,
    renderers: new Map(renderers.map(renderer => [renderer.matchType, renderer])),
    matchedResult,
    tracing,
  };
}

/** The nodes of the value of a declaration. */
export function valueNodes(declaration: SyntaxNode): SyntaxNode[] {
  return ASTUtils.siblings(ASTUtils.declValue(declaration));
}

export function span(...children: Array<Node | string>): HTMLSpanElement {
  const element = document.createElement('span');
  element.append(...children);
  return element;
}

const sourceTexts = new WeakMap<Node, string>();

/** Sets the CSS text of a node that shows something else, such as a url() without its quotes. */
export function setSourceText<T extends Node>(node: T, text: string): T {
  sourceTexts.set(node, text);
  return node;
}

/** The CSS text that rendered nodes stand for. */
export function renderedText(node: Node): string {
  return sourceTexts.get(node) ?? node.nodeValue ?? [...node.childNodes].map(renderedText).join('');
}

/** Turns a parsed value into DOM nodes: a match with a renderer renders its whole subtree, everything else is text. */
export class Renderer {
  static render(input: SyntaxNode | readonly SyntaxNode[], parent: RenderingContext): Rendering {
    const cssControls: CSSControls = new Map();
    const context = {...parent, cssControls};
    const nodes: Node[] = [];
    let position: number | undefined;
    // The text between two parts is copied from the source, which keeps the spacing of the author.
    const advanceTo = (offset: number): void => {
      const between = context.ast.rule.slice(position ?? offset, offset);
      if (between) {
        nodes.push(document.createTextNode(between.replace(/\s+/g, ' ')));
      }
      position = offset;
    };
    const visit = (node: SyntaxNode): void => {
      const match = context.matchedResult.getMatch(node);
      const renderer = match && context.renderers.get(match.constructor);
      const isDeclaration = node.name === 'Declaration' && node.from === context.ast.tree.from;
      if (isDeclaration && !renderer) {
        valueNodes(node).forEach(visit);
        return;
      }
      advanceTo(node.from);
      if (!renderer && node.firstChild && node.name !== 'NumberLiteral') {
        ASTUtils.children(node).forEach(visit);
        advanceTo(node.to);
        return;
      }
      const text = context.ast.text(node);
      const rendered = renderer?.render(match!, context) ?? [
        context.tracing ? span(text) : document.createTextNode(text),
      ];
      if (match) {
        context.tracing?.highlighting.addMatch(match, rendered);
      }
      nodes.push(...rendered);
      position = node.to;
    };
    [input].flat().forEach(visit);
    return {nodes, cssControls};
  }

  static renderInto(input: SyntaxNode | readonly SyntaxNode[], context: RenderingContext, target: Element): Rendering {
    const rendering = Renderer.render(input, context);
    target.append(...rendering.nodes);
    return rendering;
  }

  static renderNameElement(name: string): HTMLElement {
    const element = span(name);
    element.className = 'webkit-css-property';
    element.ariaLabel = i18nString(UIStrings.cssPropertyName, {PH1: name});
    element.setAttribute('jslog', `${VisualLogging.key().track(TRACKED)}`);
    return element;
  }

  static renderValueElement(
    property: {value: string},
    matchedResult: BottomUpTreeMatching | null | undefined,
    renderers: readonly MatchRenderer[],
  ): HTMLElement {
    const element = span(...Renderer.renderValueNodes(property, matchedResult, renderers).nodes);
    element.className = 'value';
    element.ariaLabel = i18nString(UIStrings.cssPropertyValue, {PH1: property.value});
    element.setAttribute('jslog', `${VisualLogging.value().track(TRACKED)}`);
    element.normalize();
    return element;
  }

  /** A value that did not parse is shown as it is written. */
  static renderValueNodes(
    property: {value: string},
    matchedResult: BottomUpTreeMatching | null | undefined,
    renderers: readonly MatchRenderer[],
    tracing?: TracingContext,
  ): Rendering {
    if (!matchedResult) {
      return {nodes: [document.createTextNode(property.value)], cssControls: new Map()};
    }
    const {tree, trailingNodes} = matchedResult.ast;
    return Renderer.render(
      [tree, ...trailingNodes],
      createRenderingContext(matchedResult, property, renderers, tracing),
    );
  }
}
