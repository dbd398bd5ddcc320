import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {CSSModel} from './CSSModel.ts';

export interface EventTypes {
  /** Null stands for a node that the DOM model doesn't know. */
  TrackedCSSPropertiesUpdated: Array<DOMNode | null>;
}

/**
 * Announces nodes on which one of the given computed values starts or stops to apply. A model runs one tracker at a
 * time.
 */
export class CSSPropertyTracker extends ObjectWrapper<EventTypes> {
  readonly #cssModel: CSSModel;
  readonly #properties: Protocol.CSS.CSSComputedStyleProperty[];

  constructor(cssModel: CSSModel, properties: Protocol.CSS.CSSComputedStyleProperty[]) {
    super();
    this.#cssModel = cssModel;
    this.#properties = properties;
  }

  start(): void {
    this.#cssModel.enableCSSPropertyTracker(this);
  }

  stop(): void {
    this.#cssModel.disableCSSPropertyTracker();
  }

  getTrackedProperties(): Protocol.CSS.CSSComputedStyleProperty[] {
    return this.#properties;
  }
}
