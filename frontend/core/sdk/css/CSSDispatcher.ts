/*
 * Hands the browser's CSS events on to one `CSSModel`. A handler takes the id, header or font out
 * of its event and passes just that, keeping no state, so what an event means for the sheets and
 * styles is decided in the model.
 */
import type {CSSDispatcher as Dispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from './CSSModel.ts';

export class CSSDispatcher implements Dispatcher {
  readonly #model: CSSModel;

  constructor(model: CSSModel) {
    this.#model = model;
  }

  mediaQueryResultChanged(): void {
    this.#model.mediaQueryResultChanged();
  }

  /**
   * Both the event and its font may be absent; the model then receives undefined.
   */
  fontsUpdated(event?: Protocol.CSS.FontsUpdatedEvent): void {
    this.#model.fontsUpdated(event?.font);
  }

  styleSheetChanged({styleSheetId}: Protocol.CSS.StyleSheetChangedEvent): void {
    this.#model.fireStyleSheetChanged(styleSheetId);
  }

  styleSheetAdded({header}: Protocol.CSS.StyleSheetAddedEvent): void {
    this.#model.styleSheetAdded(header);
  }

  styleSheetRemoved({styleSheetId}: Protocol.CSS.StyleSheetRemovedEvent): void {
    this.#model.styleSheetRemoved(styleSheetId);
  }

  computedStyleUpdated({nodeId}: Protocol.CSS.ComputedStyleUpdatedEvent): void {
    this.#model.computedStyleUpdated(nodeId);
  }
}
