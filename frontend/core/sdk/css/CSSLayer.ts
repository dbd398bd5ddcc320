import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSQuery} from './CSSQuery.ts';

/** Its text is the layer's name, empty for an anonymous one. */
export class CSSLayer extends CSSQuery<Protocol.CSS.CSSLayer> {
  static parseLayerPayload(cssModel: CSSModel, payloads: Protocol.CSS.CSSLayer[]): CSSLayer[] {
    return payloads.map(payload => new CSSLayer(cssModel, payload));
  }
}
