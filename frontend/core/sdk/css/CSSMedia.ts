/*
 * Wraps the protocol's media payloads, reading each answer from the payload kept by the base
 * class, so nothing is cached here.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CSSMediaQuery} from './CSSMediaQuery.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSQuery} from './CSSQuery.ts';

/** @public */
export const Source = Object.freeze({
  LINKED_SHEET: 'linkedSheet',
  INLINE_SHEET: 'inlineSheet',
  MEDIA_RULE: 'mediaRule',
  IMPORT_RULE: 'importRule',
} as const);

export class CSSMedia extends CSSQuery<Protocol.CSS.CSSMedia> {
  static parseMediaArrayPayload(cssModel: CSSModel, payloads: Protocol.CSS.CSSMedia[]): CSSMedia[] {
    return payloads.map(payload => new CSSMedia(cssModel, payload));
  }

  get source(): Protocol.CSS.CSSMediaSource {
    return this.payload.source;
  }

  get sourceURL(): string {
    return this.payload.sourceURL ?? '';
  }

  get mediaList(): CSSMediaQuery[] | null {
    // Builds new wrappers on each read, so don't compare queries by identity. Null means that the
    // payload has no list.
    return this.payload.mediaList?.map(query => new CSSMediaQuery(query)) ?? null;
  }

  /**
   * One matching query is enough, and a payload without a list counts as active.
   */
  override active(): boolean {
    return this.payload.mediaList?.some(query => query.active) ?? true;
  }
}
