/*
 * Turns the syntax nodes of one shadow into an ordered list of parts that an editor can read and
 * change, and renders the list back as CSS. parse() splits variables into the parts of their
 * values, but each part remembers its var(), so that renderContents() can write the reference
 * instead. The setters change the list in place and call #detach() once a variable no longer
 * describes its parts. Lengths stay next to each other, in the order x, y, blur, spread.
 */
import type {SyntaxNode} from '@lezer/common';
import {matchDeclaration} from '#core/sdk/css/CSSPropertyParser.ts';
import {
  ColorMatch,
  ColorMatcher,
  ColorMixMatch,
  LightDarkColorMatch,
  VariableMatch,
} from '#core/sdk/css/CSSPropertyParserMatchers.ts';
import {CSSLength} from '#ui/legacy/components/inline_editor/CSSLength.ts';
import type {CSSShadowModel} from '#ui/legacy/components/inline_editor/CSSShadowEditor.ts';
import type {RenderingContext} from './Renderer.ts';
import {Renderer, span, valueNodes} from './Renderer.ts';

/**
 * The order is that of CSS: the position of a length alone decides what it means.
 */
const LENGTH_TYPES = ['x', 'y', 'blur', 'spread'] as const;
type LengthType = (typeof LENGTH_TYPES)[number];

interface ShadowPart {
  propertyType: LengthType | 'inset' | 'color';
  /** The text, once the editor has set it. */
  value: SyntaxNode | string;
  /**
   * Set for lengths only; parse() and #setLength() recognise them by it.
   */
  length?: CSSLength;
  /** The context of `value`; that of a variable's value when the part comes from one. */
  context: RenderingContext;
  /** The var() that the part comes from, until one of the parts of that variable is edited. */
  variable?: SyntaxNode;
}

/** One shadow as a list of its parts. A variable stays a variable until the editor changes something inside it. */
export class ShadowModel implements CSSShadowModel {
  readonly #parts: ShadowPart[];
  readonly #isBoxShadow: boolean;
  readonly #context: RenderingContext;

  private constructor(parts: ShadowPart[], isBoxShadow: boolean, context: RenderingContext) {
    this.#parts = parts;
    this.#isBoxShadow = isBoxShadow;
    this.#context = context;
  }

  /** Null for an invalid shadow and for one with an undefined variable. */
  static parse(nodes: readonly SyntaxNode[], isBoxShadow: boolean, rootContext: RenderingContext): ShadowModel | null {
    const parts: ShadowPart[] = [];
    // A text shadow takes no spread, so a fourth length makes it invalid.
    const lengthTypes = LENGTH_TYPES.slice(0, isBoxShadow ? 4 : 3);
    const queue: Array<{value: SyntaxNode; context: RenderingContext; variable?: SyntaxNode}> = nodes.map(value => ({
      value,
      context: rootContext,
    }));
    let lengths = 0;
    for (let item = queue.shift(); item; item = queue.shift()) {
      const {value, context} = item;
      const text = context.ast.text(value);
      const match = context.matchedResult.getMatch(value);
      if (value.name === 'NumberLiteral') {
        const length = CSSLength.parse(text);
        // Lengths must not be separated: in `1px red 2px`, the last part before 2px is a colour,
        // so the shadow is rejected.
        const isInterrupted = lengths > 0 && !parts.at(-1)?.length;
        if (!length || isInterrupted || lengths === lengthTypes.length) {
          return null;
        }
        parts.push({...item, length, propertyType: lengthTypes[lengths++]});
      } else if (match instanceof VariableMatch) {
        // Only colours are matched in the computed text, so the expansion yields no further
        // variables, and `variable` is always a var() of the written value.
        const expansion = matchDeclaration('--property', context.matchedResult.getComputedText(value), [
          new ColorMatcher(),
        ]);
        if (!expansion || context.matchedResult.hasUnresolvedVars(value)) {
          return null;
        }
        // The new nodes belong to the tree and text of the expansion, so `ast` and `matchedResult`
        // have to change together.
        const expanded = {...context, ast: expansion.ast, matchedResult: expansion, property: null};
        // Goes to the front of the queue to keep the order: with --o: 1px 2px, `var(--o) 4px red`
        // is read as x 1px, y 2px, blur 4px and a colour.
        queue.unshift(
          ...valueNodes(expansion.ast.tree).map(node => ({value: node, context: expanded, variable: value})),
        );
      } else if (value.name !== 'Comment' && value.name !== 'Important') {
        const isColor =
          match instanceof ColorMatch || match instanceof ColorMixMatch || match instanceof LightDarkColorMatch;
        const propertyType = isColor ? 'color' : isBoxShadow && text.toLowerCase() === 'inset' ? 'inset' : null;
        // A colour and `inset` may each occur once; everything unknown makes the shadow invalid.
        if (!propertyType || parts.some(part => part.propertyType === propertyType)) {
          return null;
        }
        parts.push({...item, propertyType});
      }
    }
    // Both offsets are required, so a model always has x and y, which #setLength() relies on.
    return lengths < 2 ? null : new ShadowModel(parts, isBoxShadow, rootContext);
  }

  isBoxShadow(): boolean {
    return this.#isBoxShadow;
  }

  inset(): boolean {
    return this.#indexOf('inset') >= 0;
  }

  offsetX(): CSSLength {
    return this.#length('x');
  }

  offsetY(): CSSLength {
    return this.#length('y');
  }

  blurRadius(): CSSLength {
    return this.#length('blur');
  }

  spreadRadius(): CSSLength {
    return this.#length('spread');
  }

  setInset(inset: boolean): void {
    if (!this.#isBoxShadow || inset === this.inset()) {
      return;
    }
    if (inset) {
      this.#parts.unshift({propertyType: 'inset', value: 'inset', context: this.#context});
    } else {
      // The other parts of the variable must be written out now, or its var() would bring `inset`
      // back.
      this.#detach(this.#parts.splice(this.#indexOf('inset'), 1)[0].variable);
    }
  }

  setOffsetX(length: CSSLength): void {
    this.#setLength('x', length);
  }

  setOffsetY(length: CSSLength): void {
    this.#setLength('y', length);
  }

  setBlurRadius(length: CSSLength): void {
    this.#setLength('blur', length);
  }

  setSpreadRadius(length: CSSLength): void {
    if (!this.#isBoxShadow) {
      return;
    }
    // The third length is always the blur, so a spread needs a blur before it.
    if (this.#indexOf('blur') < 0) {
      this.setBlurRadius(CSSLength.zero());
    }
    this.#setLength('spread', length);
  }

  renderContents(element: Element): void {
    const contents = span();
    for (const [index, {value, context, variable}] of this.#parts.entries()) {
      // The parts of one variable are neighbours and share the same node object, so the var() is
      // written once, for the first of them. Two separate uses of one variable have different
      // nodes and are both written.
      if (variable && variable === this.#parts[index - 1]?.variable) {
        continue;
      }
      const nodes = variable
        ? Renderer.render(variable, this.#context).nodes
        : typeof value === 'string'
          ? [value]
          : Renderer.render(value, context).nodes;
      contents.append(index ? ' ' : '', ...nodes);
    }
    element.replaceChildren(contents);
  }

  #indexOf(type: ShadowPart['propertyType']): number {
    return this.#parts.findIndex(({propertyType}) => propertyType === type);
  }

  #length(type: LengthType): CSSLength {
    // Blur and spread may be absent and then count as zero.
    return this.#parts[this.#indexOf(type)]?.length ?? CSSLength.zero();
  }

  /** Replaces the variable by its parts in the written text. */
  #detach(variable: SyntaxNode | undefined): void {
    for (const part of this.#parts) {
      if (part.variable === variable) {
        part.variable = undefined;
      }
    }
  }

  #setLength(propertyType: LengthType, length: CSSLength): void {
    const part = {propertyType, value: length.asCSSText(), length, context: this.#context};
    const index = this.#indexOf(propertyType);
    if (index >= 0) {
      // The new part has no variable, so the remaining parts of the replaced one's variable are
      // written out beside it.
      this.#detach(this.#parts.splice(index, 1, part)[0].variable);
      return;
    }
    // A missing length goes right after the last one, which keeps the lengths together and in
    // order.
    const last = this.#parts.findLastIndex(each => each.length);
    // Inserting between two parts of one variable would split them, and its var() would be written
    // twice. With --s: 1px 2px red, a blur of 4px turns `var(--s)` into `1px 2px 4px red`; with
    // --o: 1px 2px, `var(--o) red` becomes `var(--o) 4px red`.
    if (this.#parts[last].variable === this.#parts[last + 1]?.variable) {
      this.#detach(this.#parts[last].variable);
    }
    this.#parts.splice(last + 1, 0, part);
  }
}
