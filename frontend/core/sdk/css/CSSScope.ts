/*
 * Turns the protocol's scope payloads into query objects that share one CSSModel, in the order of
 * the payloads.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSQuery} from './CSSQuery.ts';

export class CSSScope extends CSSQuery<Protocol.CSS.CSSScope> {
  static parseScopesPayload(cssModel: CSSModel, payloads: Protocol.CSS.CSSScope[]): CSSScope[] {
    return payloads.map(payload => new CSSScope(cssModel, payload));
  }
}
