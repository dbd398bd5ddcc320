import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';

export interface OverviewEvents<Payload> {
  RequestOverviewStart: undefined;
  RequestOverviewCancel: undefined;
  OverviewCompleted: undefined;
  Reset: undefined;
  PopulateNodes: {payload: Payload};
  RequestNodeHighlight: Protocol.DOM.BackendNodeId;
}

/** Passes events between the views of the CSS overview, and resets the views when another page is inspected. */
export class OverviewController<Payload = unknown> extends ObjectWrapper<OverviewEvents<Payload>> {
  currentUrl = TargetManager.instance().inspectedURL();

  constructor() {
    super();
    const manager = TargetManager.instance();
    manager.addEventListener('InspectedURLChanged', () => {
      const previous = this.currentUrl;
      this.currentUrl = manager.inspectedURL();
      // A page that tells its address for the first time is still the same page.
      if (previous && previous !== this.currentUrl) {
        this.dispatchEventToListeners('Reset');
      }
    });
  }
}
