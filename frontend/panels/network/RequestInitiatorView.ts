/*
 * Turns the call stack stored with a request's initiator into a preview with links, or null if the
 * request has no such stack.
 */
import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import {buildStackTracePreviewContents} from '#ui/legacy/components/utils/JSPresentationUtils.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {VBox} from '#ui/legacy/Widget.ts';

/** Why a request was made. */
export class RequestInitiatorView extends VBox {
  static createStackTracePreview(
    request: NetworkRequest,
    linkifier: Linkifier,
    focusableLink?: boolean,
  ): ReturnType<typeof buildStackTracePreviewContents> | null {
    const stackTrace = request.initiator()?.stack;
    if (!stackTrace) {
      return null;
    }
    // A request without a network manager has no target; the preview is still built, with null in
    // its place.
    const target = request.networkManager?.target() ?? null;
    return buildStackTracePreviewContents(target, linkifier, {stackTrace, tabStops: focusableLink});
  }
}
