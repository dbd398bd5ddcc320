import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {Text} from '#models/text_utils/Text.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {cssMetadata} from './CSSMetadata.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSProperty} from './CSSProperty.ts';
import type {CSSRule} from './CSSRule.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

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

/** One block of declarations. It also decides which of them are active within the block. */
export class CSSStyleDeclaration {
  readonly #cssModel: CSSModel;
  readonly #animationName: string | undefined;
  readonly parentRule: CSSRule | null;
  readonly type: Type;
  styleSheetId: string | undefined;
  /** Null for a style that isn't in a style sheet. */
  range: TextRange | null = null;
  cssText: string | undefined;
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

  #reinitialize({styleSheetId, range, cssText, cssProperties, shorthandEntries}: Protocol.CSS.CSSStyle): void {
    this.styleSheetId = styleSheetId;
    this.range = range ? TextRange.fromObject(range) : null;
    this.cssText = cssText;

    const hasSource = Boolean(cssText && range);
    const reported = cssProperties.filter(payload => !hasSource || payload.range);
    const properties = reported.map((payload, index) => CSSProperty.parsePayload(this, index, payload));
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
      this.#reinitialize(edit.payload as Protocol.CSS.CSSStyle);
      return;
    }
    // A nested rule was edited. Its text has to be updated here, too, or the next edit of this style would restore the
    // old text.
    if (this.cssText && !range.follows(edit.oldRange) && !edit.oldRange.follows(range)) {
      const inside = edit.oldRange.relativeTo(range.startLine, range.startColumn);
      this.cssText = new Text(this.cssText).replaceRange(inside, edit.newText);
    }
    this.range = edit.move(range);
    for (const property of this.#properties) {
      property.rebase(edit);
    }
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

  /** Returns false for a style without source, or if the page refuses the text. */
  async setText(text: string, majorChange: boolean): Promise<boolean> {
    return this.range && this.styleSheetId
      ? this.#cssModel.setStyleText(this.styleSheetId, this.range, text, majorChange)
      : false;
  }

  insertPropertyAt(index: number, name: string, value: string, callback?: (success: boolean) => void): void {
    void this.newBlankProperty(index).setText(`${name}: ${value};`, false, true).then(callback);
  }

  appendProperty(name: string, value: string, callback?: (success: boolean) => void): void {
    this.insertPropertyAt(this.#properties.length, name, value, callback);
  }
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
