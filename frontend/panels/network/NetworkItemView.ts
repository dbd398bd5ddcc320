/*
 * Shows the timing of a single request in a tabbed pane. The request is fixed when the view is
 * built and goes, together with the time calculator, to the timing tab, which is created at once.
 * Showing another request therefore takes another view.
 */
import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import {TabbedPane} from '#ui/legacy/TabbedPane.ts';
import type {UIHeaderSection, UIRequestTabs} from './forward/UIRequestLocation.ts';
import type {NetworkTimeCalculator} from './NetworkTimeCalculator.ts';
import {RequestTimingView} from './RequestTimingView.ts';

/** STOPGAP: one tab of the details of a request, until all of them are here. */
export class NetworkItemView extends TabbedPane {
  readonly #request: NetworkRequest;

  constructor(request: NetworkRequest, calculator: NetworkTimeCalculator, _initialTab?: UIRequestTabs) {
    super();
    this.#request = request;
    this.element.classList.add('network-item-view');
    this.appendTab('timing', 'Timing', new RequestTimingView(request, calculator));
  }

  request(): NetworkRequest {
    return this.#request;
  }

  async revealResponseBody(_range: TextRange): Promise<void> {}

  revealHeader(_section: UIHeaderSection, _header?: string): void {}
}
