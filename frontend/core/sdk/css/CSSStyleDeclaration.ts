import {moduleSetting} from '#core/common/settings/Settings.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {Text} from '#models/text_utils/Text.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {cssMetadata} from './CSSMetadata.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSProperty} from './CSSProperty.ts';
import type {CSSRule} from './CSSRule.ts';
import {formatStyle} from './formatStyle.ts';
import {StyleSheetEdit} from './StyleSheetEdit.ts';
import {writeDeclarations} from './writeDeclarations.ts';

export const Type = Object.freeze({
  Regular: 'Regular',
  Inline: 'Inline',
  Attributes: 'Attributes',
  /** Made up to show a property that was registered by a script. */
  Pseudo: 'Pseudo',
  Transition: 'Transition',
  Animation: 'Animation',
});
export type Type = (typeof Type)[keyof typeof Type];

/** A block as it was before its minor changes, and the range that they have changed. */
interface Original {
  range: TextRange;
  readonly text: string;
  readonly payload: Protocol.CSS.CSSStyle;
}

/**
 * One block of declarations, without the nested rules around it. It also decides which of them are active within the
 * block.
 */
export class CSSStyleDeclaration {
  readonly #cssModel: CSSModel;
  readonly #animationName: string | undefined;
  readonly parentRule: CSSRule | null;
  readonly type: Type;
  styleSheetId: string | undefined;
  /** Null for a style that isn't in a style sheet. */
  range: TextRange | null = null;
  cssText: string | undefined;
  #payload!: Protocol.CSS.CSSStyle;
  #original: Original | null = null;
  /** The block's last text with anything in it, which shows how it is laid out. */
  #sample: string | undefined;
  #properties: CSSProperty[] = [];
  #leadingProperties: CSSProperty[] = [];
  #activeProperties = new Map<string, CSSProperty>();

  constructor(
    cssModel: CSSModel,
    parentRule: CSSRule | null,
    payload: Protocol.CSS.CSSStyle,
    type: Type,
    animationName?: string,
  ) {
    this.#cssModel = cssModel;
    this.#animationName = animationName;
    this.parentRule = parentRule;
    this.type = type;
    this.#reinitialize(payload);
  }

  #reinitialize(payload: Protocol.CSS.CSSStyle): void {
    const {styleSheetId, range, cssText, cssProperties, shorthandEntries} = payload;
    const hasSource = Boolean(cssText && range);
    const reported = cssProperties.filter(each => !hasSource || each.range);
    this.#payload = payload;
    this.styleSheetId = styleSheetId;
    this.range = range ? TextRange.fromObject(range) : null;
    this.cssText = cssText;
    if (cssText && !reported.length && cssText.includes('{')) {
      // For a rule with nothing but nested rules, the page reports the whole body. Its own block is the empty one before
      // them.
      this.range &&= this.range.collapseToStart();
      this.cssText = '';
      this.#sample = `${/^\s*/.exec(cssText)![0]};`;
    } else if (cssText?.trim()) {
      this.#sample = cssText;
    }

    const properties = reported.map((each, index) => CSSProperty.parsePayload(this, index, each));
    if (hasSource) {
      for (const longhand of properties.flatMap(property => property.getLonghandProperties())) {
        longhand.index = properties.push(longhand) - 1;
      }
    }

    if (range) {
      this.#leadingProperties = properties.filter(property => property.range);
    } else {
      // Such a style is reported as longhands, but is easier to read with the original shorthands.
      const entries = new Map(shorthandEntries.filter(({value}) => value).map(entry => [entry.name, entry]));
      const entriesOf = ({name}: CSSProperty) =>
        (cssMetadata().getShorthands(name) ?? []).flatMap(shorthand => entries.get(shorthand) ?? []);
      for (const entry of new Set(properties.flatMap(entriesOf))) {
        if (!properties.some(({name}) => name === entry.name)) {
          const longhandProperties = reported.filter(({name}) =>
            cssMetadata().getShorthands(name)?.includes(entry.name),
          );
          properties.push(CSSProperty.parsePayload(this, properties.length, {...entry, longhandProperties}));
        }
      }
      // The browser reports the longhands of a system font without values.
      this.#leadingProperties = properties.filter(property => property.value && !entriesOf(property).length);
    }

    this.#properties = properties;
    deactivateLosers(properties);
    this.#activeProperties = new Map(
      properties.filter(property => property.activeInStyle()).map(property => [property.name, property]),
    );
  }

  rebase(edit: StyleSheetEdit): void {
    const {range} = this;
    if (!range || edit.styleSheetId !== this.styleSheetId) {
      return;
    }
    if (edit.oldRange.equal(range)) {
      if (edit.isMinor) {
        this.#original ??= {range, text: this.cssText ?? '', payload: this.#payload};
        this.#original.range = edit.resize(this.#original.range);
      } else {
        this.#original = null;
      }
      this.#reinitialize(edit.payload as Protocol.CSS.CSSStyle);
      return;
    }
    if (this.#original) {
      this.#original.range = edit.move(this.#original.range);
    }
    this.range = edit.move(range);
    for (const property of this.#properties) {
      property.rebase(edit);
    }
  }

  /** Takes over what scripts have made of the inline style of a node. Returns whether it has changed. */
  async readInlineStyle(nodeId: Protocol.DOM.NodeId): Promise<boolean> {
    const {inlineStyle} = await this.#cssModel.agent.invoke_getInlineStylesForNode({nodeId});
    if (!inlineStyle || inlineStyle.cssText === this.cssText) {
      return false;
    }
    this.#reinitialize(inlineStyle);
    return true;
  }

  cssModel(): CSSModel {
    return this.#cssModel;
  }

  target(): Target {
    return this.#cssModel.target();
  }

  animationName(): string | undefined {
    return this.#animationName;
  }

  /** For a style with source, the written declarations are followed by the longhands derived from them. */
  allProperties(): CSSProperty[] {
    return this.#properties;
  }

  /** The declarations to show. Longhands that belong to one of them are left out. */
  leadingProperties(): CSSProperty[] {
    return this.#leadingProperties;
  }

  hasActiveProperty(name: string): boolean {
    return this.#activeProperties.has(name);
  }

  getActiveProperty(name: string): CSSProperty | null {
    return this.#activeProperties.get(name) ?? null;
  }

  getPropertyValue(name: string): string {
    return this.#activeProperties.get(name)?.value ?? '';
  }

  isPropertyImplicit(name: string): boolean {
    return Boolean(this.#activeProperties.get(name)?.implicit);
  }

  propertyAt(index: number): CSSProperty | null {
    return this.#properties[index] ?? null;
  }

  pastLastSourcePropertyIndex(): number {
    return this.#properties.findLastIndex(property => property.range) + 1;
  }

  /** An empty declaration, which becomes part of the style when its text is set. */
  newBlankProperty(index = this.pastLastSourcePropertyIndex()): CSSProperty {
    const range = this.propertyAt(index)?.range?.collapseToStart() ?? this.range?.collapseToEnd();
    if (!range) {
      throw new Error('CSSStyleDeclaration.range is null');
    }
    return new CSSProperty(this, index, {name: '', value: '', text: '', range});
  }

  /** The block's text after a piece of it was replaced, laid out as before. */
  textAfterEdit(piece: TextRange, replacement: string): string {
    const {range, cssText = ''} = this;
    const sample = this.#sample;
    const indentation = sample
      ? CSSProperty.detectIndentation(sample)
      : CSSProperty.detectIndentation(cssText) + moduleSetting<string>('text-editor-indent').get();
    const endIndentation = sample ? indentation.slice(0, range!.endColumn) : CSSProperty.detectIndentation(cssText);
    const edited = cssText
      ? new Text(cssText).replaceRange(piece.relativeTo(range!.startLine, range!.startColumn), replacement)
      : /^\s*/.exec(sample ?? '')![0] + replacement;
    const formatted = formatStyle(edited, indentation, endIndentation);
    if (!sample || /^\s/.test(sample)) {
      return sample && /\S$/.test(sample) ? formatted.trimEnd() : formatted;
    }
    // A block that starts with its first declaration also ends with the last one. White space belongs to it only if the
    // semicolon is missing.
    const margin = /[^;\s](\s+)$/.exec(sample)?.[1];
    return margin ? formatted.trim().replace(/;$/, margin) : formatted.trim();
  }

  /**
   * Replaces the block. Minor changes are previews: they can be taken back with `revert`, and otherwise belong to the next
   * major one. Returns false for a style without source, or if the page refuses the text.
   */
  async setText(text: string, majorChange: boolean): Promise<boolean> {
    if (!this.range || !this.styleSheetId) {
      return false;
    }
    if (text === this.cssText) {
      if (majorChange) {
        this.keepMinorChanges();
      }
      return true;
    }
    if (text === this.#original?.text) {
      return await this.revert();
    }
    return await writeDeclarations(this, text, majorChange);
  }

  /** Makes the minor changes so far a step that can be undone. */
  keepMinorChanges(): void {
    this.#original = null;
    this.#cssModel.domModel().markUndoableState();
  }

  /** Takes back the minor changes, with nothing left to undo. */
  async revert(): Promise<boolean> {
    const original = this.#original;
    const {styleSheetId} = this;
    if (!original || !styleSheetId) {
      return true;
    }
    this.#original = null;
    if (!(await DOMModelUndoStack.instance().revertMinorChanges(this.#cssModel.domModel()))) {
      return await this.setText(original.text, true);
    }
    this.range = original.range;
    this.#cssModel.fireStyleSheetChanged(
      styleSheetId,
      new StyleSheetEdit(styleSheetId, original.range, original.text, movedTo(original.range, original.payload)),
    );
    return true;
  }

  insertPropertyAt(index: number, name: string, value: string, callback?: (success: boolean) => void): void {
    void this.newBlankProperty(index).setText(`${name}: ${value};`, false, true).then(callback);
  }

  appendProperty(name: string, value: string, callback?: (success: boolean) => void): void {
    this.insertPropertyAt(this.#properties.length, name, value, callback);
  }
}

/** The description of a style that now starts with this range. */
function movedTo({startLine, startColumn}: TextRange, style: Protocol.CSS.CSSStyle): Protocol.CSS.CSSStyle {
  const start = style.range!;
  const move = (range: Protocol.CSS.SourceRange): TextRange =>
    TextRange.fromObject(range).relativeTo(start.startLine, start.startColumn).relativeFrom(startLine, startColumn);
  const cssProperties = style.cssProperties.map(each => ({...each, range: each.range && move(each.range)}));
  return {...style, range: move(start), cssProperties};
}

/**
 * Of two declarations the later one wins, unless only the earlier one is important. Shorthands compete through their
 * longhands, too.
 */
function deactivateLosers(properties: CSSProperty[]): void {
  const holders = new Map<string, CSSProperty>();
  const handled = new Set<CSSProperty>();
  const compete = (key: string, property: CSSProperty) => {
    const holder = holders.get(key);
    if (holder?.important && !property.important) {
      property.setActive(false);
    } else {
      holder?.setActive(false);
      holders.set(key, property);
    }
  };

  for (const property of properties) {
    const key = cssMetadata().canonicalPropertyName(property.name);
    if (property.disabled || !property.parsedOk) {
      property.setActive(false);
      // A registered property whose value has the wrong type still overrides earlier declarations, and is then invalid.
      if (!property.disabled && cssMetadata().isCustomProperty(key)) {
        holders.get(key)?.setActive(false);
        holders.delete(key);
      }
    } else if (!handled.has(property)) {
      for (const longhand of property.getLonghandProperties()) {
        compete(longhand.name, longhand);
        handled.add(longhand);
      }
      compete(key, property);
    }
  }
}
