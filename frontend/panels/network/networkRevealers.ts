/*
 * Turns the things that can be revealed, namely a request, its id, a place inside it or a filter,
 * into calls on the network panel. Importing it loads the panel too, so it should itself be
 * imported lazily. The classes keep no state.
 */
import type {Revealer} from '#core/common/registration/Revealer.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {NetworkRequestId} from './forward/NetworkRequestId.ts';
import {type RevealableNetworkRequestFilter, UIRequestFilter} from './forward/UIFilter.ts';
import type {UIRequestLocation} from './forward/UIRequestLocation.ts';
import {NetworkPanel} from './NetworkPanel.ts';

export class RequestRevealer implements Revealer<NetworkRequest> {
  async reveal(request: NetworkRequest): Promise<void> {
    // Highlighting waits until the panel is in front.
    await NetworkPanel.instance().bringToFront();
    NetworkPanel.instance().revealAndHighlightRequest(request);
  }
}

export class RequestIdRevealer implements Revealer<NetworkRequestId> {
  async reveal(requestId: NetworkRequestId): Promise<void> {
    await NetworkPanel.instance().bringToFront();
    NetworkPanel.instance().revealAndHighlightRequestWithId(requestId);
  }
}

export class RequestLocationRevealer implements Revealer<UIRequestLocation> {
  async reveal({request, tab, filterOptions, searchMatch, header}: UIRequestLocation): Promise<void> {
    // May yield no details view, in which case the two steps below do nothing.
    const details = await NetworkPanel.instance().selectAndActivateRequest(request, tab, filterOptions);
    if (searchMatch) {
      const {lineNumber, columnNumber, matchLength} = searchMatch;
      // The range stays on one line: column 4 with a match length of 3 gives columns 4 to 7.
      const range = new TextRange(lineNumber, columnNumber, lineNumber, columnNumber + matchLength);
      await details?.revealResponseBody(range);
    }
    if (header) {
      details?.revealHeader(header.section, header.header.name);
    }
  }
}

export class NetworkLogWithFilterRevealer implements Revealer<UIRequestFilter | RevealableNetworkRequestFilter> {
  reveal(request: UIRequestFilter | RevealableNetworkRequestFilter): Promise<void> {
    if (request instanceof UIRequestFilter) {
      return NetworkPanel.revealAndFilter(request.filters);
    }
    // An absent or empty filter becomes an empty list, not a filter with an empty value. Otherwise
    // the text is passed on without a filter type.
    const {filter} = request;
    return NetworkPanel.revealAndFilter(filter ? [{filterType: null, filterValue: filter}] : []);
  }
}
