/*
 * Models a function rule as a tree: a node is either a block of declarations or a condition with
 * further nodes below it. The constructor converts the browser's nodes recursively, `styles`
 * flattens the tree again, and `rebaseOwnParts` walks it to move the text ranges after an edit.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CSSContainerQuery} from './CSSContainerQuery.ts';
import {CSSMedia} from './CSSMedia.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSRule} from './CSSRule.ts';
import {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';
import {CSSSupports} from './CSSSupports.ts';
import {CSSValue} from './CSSValue.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

export type CSSNestedStyleCondition = {children: CSSNestedStyle[]} & (
  | {media: CSSMedia}
  | {container: CSSContainerQuery}
  | {supports: CSSSupports}
);
export type CSSNestedStyle = {style: CSSStyleDeclaration} | CSSNestedStyleCondition;

/** An `@function` rule. Its own style is empty; the declarations are in its children. */
export class CSSFunctionRule extends CSSRule {
  readonly #name: CSSValue;
  readonly #parameters: string[];
  readonly #children: CSSNestedStyle[];

  constructor(cssModel: CSSModel, {name, parameters, children, origin, styleSheetId}: Protocol.CSS.CSSFunctionRule) {
    // The base class needs a style, so it gets one without declarations.
    super(cssModel, {origin, styleSheetId, style: {cssProperties: [], shorthandEntries: []}});
    this.#name = new CSSValue(name);
    this.#parameters = parameters.map(parameter => parameter.name);
    this.#children = this.protocolNodesToNestedStyles(children);
  }

  functionName(): CSSValue {
    return this.#name;
  }

  parameters(): string[] {
    return this.#parameters;
  }

  children(): CSSNestedStyle[] {
    return this.#children;
  }

  /** All blocks of declarations. */
  styles(children = this.#children): CSSStyleDeclaration[] {
    // A block followed by a media condition that holds one block gives two styles, in source
    // order.
    return children.flatMap(child => ('style' in child ? child.style : this.styles(child.children)));
  }

  /** Whether the variable is a parameter, or set by the function itself. It then has another value in each call. */
  hasOwnVariable(name: string): boolean {
    // A declaration below a condition counts too, whether or not that condition is met.
    return this.#parameters.includes(name) || this.styles().some(style => style.hasActiveProperty(name));
  }

  protocolNodesToNestedStyles(nodes: Protocol.CSS.CSSFunctionNode[]): CSSNestedStyle[] {
    // A node that can't be converted yields null, which becomes an empty list here and so drops
    // out.
    return nodes.flatMap(node => this.protocolNodeToNestedStyle(node) ?? []);
  }

  protocolNodeToNestedStyle({style, condition}: Protocol.CSS.CSSFunctionNode): CSSNestedStyle | null {
    const model = this.cssModel();
    if (style) {
      return {style: new CSSStyleDeclaration(model, this, style, 'Regular')};
    }
    if (!condition) {
      console.error('A function rule node must have a style or condition');
      return null;
    }
    // Converted before the kind of the condition is known, so a condition of an unknown kind is
    // dropped together with its children.
    const children = this.protocolNodesToNestedStyles(condition.children);
    if (condition.media) {
      return {children, media: new CSSMedia(model, condition.media)};
    }
    if (condition.containerQueries) {
      return {children, container: new CSSContainerQuery(model, condition.containerQueries)};
    }
    if (condition.supports) {
      return {children, supports: new CSSSupports(model, condition.supports)};
    }
    console.error('A function rule condition must have a media, container, or supports');
    return null;
  }

  protected override rebaseOwnParts(edit: StyleSheetEdit): void {
    const rebase = (child: CSSNestedStyle): void => {
      if ('style' in child) {
        child.style.rebase(edit);
        return;
      }
      // The kinds are told apart by their key alone, so a new kind of condition needs a branch
      // here as well as in `protocolNodeToNestedStyle`.
      ('media' in child ? child.media : 'container' in child ? child.container : child.supports).rebase(edit);
      child.children.forEach(rebase);
    };
    this.#name.rebase(edit);
    this.#children.forEach(rebase);
  }
}
