import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';
import type {CSSStyleSheetHeader} from './CSSStyleSheetHeader.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

export type RulePayload = Pick<Protocol.CSS.CSSRule, 'origin' | 'style' | 'styleSheetId'>;

/**
 * The owner of a style. Rules are never fetched again: whoever holds a rule must pass it every edit of its sheet
 * through `rebase`.
 */
export class CSSRule {
  readonly #cssModel: CSSModel;
  readonly styleSheetId: string | undefined;
  readonly sourceURL: UrlString;
  readonly origin: Protocol.CSS.StyleSheetOrigin;
  readonly style: CSSStyleDeclaration;

  constructor(cssModel: CSSModel, {origin, style, styleSheetId}: RulePayload) {
    this.#cssModel = cssModel;
    this.styleSheetId = styleSheetId;
    this.sourceURL = this.header()?.sourceURL ?? ('' as UrlString);
    this.origin = origin;
    this.style = new CSSStyleDeclaration(cssModel, this, style, 'Regular');
  }

  rebase(edit: StyleSheetEdit): void {
    if (edit.styleSheetId === this.styleSheetId) {
      this.rebaseOwnParts(edit);
      this.style.rebase(edit);
    }
  }

  /** Subclasses update their own parts here. The edit is always one of the rule's own sheet. */
  protected rebaseOwnParts(_edit: StyleSheetEdit): void {}

  /** The position for an edit. Throws if the rule has no sheet or the piece has no range. */
  protected editablePlace(
    range: TextRange | null | undefined,
    error: string,
  ): [styleSheetId: string, range: TextRange] {
    if (!this.styleSheetId) {
      throw new Error('No rule stylesheet id');
    }
    if (!range) {
      throw new Error(error);
    }
    return [this.styleSheetId, range];
  }

  cssModel(): CSSModel {
    return this.#cssModel;
  }

  header(): CSSStyleSheetHeader | null {
    return this.styleSheetId ? this.getStyleSheetHeader(this.styleSheetId) : null;
  }

  getStyleSheetHeader(styleSheetId: string): CSSStyleSheetHeader | null {
    return this.#cssModel.styleSheetHeaderForId(styleSheetId);
  }

  resourceURL(): UrlString {
    return this.header()?.resourceURL() ?? ('' as UrlString);
  }

  isUserAgent(): boolean {
    return this.origin === 'user-agent';
  }

  isInjected(): boolean {
    return this.origin === 'injected';
  }

  isViaInspector(): boolean {
    return this.origin === 'inspector';
  }

  isRegular(): boolean {
    return this.origin === 'regular';
  }

  isKeyframeRule(): boolean {
    return false;
  }

  /** Whether other rules can be nested in it. */
  isStyleRule(): boolean {
    return false;
  }
}
