import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import type {ContextMenu} from '#ui/legacy/ContextMenu.ts';
import type {NetworkLogView} from './NetworkLogView.ts';

/** What can be done with a request of the log, and with the log. */
export function appendRequestItems(_logView: NetworkLogView, menu: ContextMenu, request: NetworkRequest): void {
  menu.appendApplicableItems(request);
}
