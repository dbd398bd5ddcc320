/*
 * Wraps the protocol's supports conditions, one object per payload in the same order, and takes
 * their active state directly from the payload.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSQuery} from './CSSQuery.ts';

export class CSSSupports extends CSSQuery<Protocol.CSS.CSSSupports> {
  static parseSupportsPayload(cssModel: CSSModel, payloads: Protocol.CSS.CSSSupports[]): CSSSupports[] {
    return payloads.map(payload => new CSSSupports(cssModel, payload));
  }

  override active(): boolean {
    return this.payload.active;
  }
}
