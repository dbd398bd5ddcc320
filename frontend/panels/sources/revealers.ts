/*
 * Brings the Sources panel to the place an object stands for: a file, a point or range in it, a
 * CSS or script location, or a debugger pause. Raw locations from the browser are first mapped to
 * a workspace location through the bindings, and the request ends without effect if there is none.
 * The file in view can change while this code waits, so a second jump after an await is made only
 * if the same file is still in front.
 */
import type {Revealer} from '#core/common/registration/Revealer.ts';
import type {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {UILocation, UILocationRange} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {SourcesPanel} from './SourcesPanel.ts';

export class UILocationRevealer implements Revealer<UILocation> {
  async reveal(uiLocation: UILocation, omitFocus?: boolean): Promise<void> {
    const panel = SourcesPanel.instance();
    await panel.showUILocation(uiLocation, omitFocus);
    const {uiSourceCode} = uiLocation;
    // Must come before the check below, as a failed load can only be told once the content has
    // been asked for.
    await uiSourceCode.requestContentData();
    // The second jump needs both a failed load and this file still in front. If the user has moved
    // to another file meanwhile, the view is left alone.
    if (uiSourceCode.loadError() !== null && panel.sourcesView().currentUISourceCode() === uiSourceCode) {
      // The text of an original source may be missing. Its code is still there as it was compiled.
      await panel.showUILocation(await DebuggerWorkspaceBinding.instance().normalizeUILocation(uiLocation), omitFocus);
    }
  }
}

/** A browser that has misread a sheet counts other columns than its text has. All other places are shown at once, for good. */
export class CSSLocationRevealer implements Revealer<CSSLocation> {
  async reveal(rawLocation: CSSLocation, omitFocus?: boolean): Promise<void> {
    const find = (location: CSSLocation) => CSSWorkspaceBinding.instance().rawLocationToUILocation(location);
    const uiLocation = find(rawLocation);
    if (!uiLocation) {
      return;
    }
    const {uiSourceCode} = uiLocation;
    const revealer = new UILocationRevealer();
    // Some tools count bytes in their source maps, as the browser does in a misread sheet. So mapped places stay.
    if (uiSourceCode.url() !== rawLocation.url) {
      return revealer.reveal(uiLocation, omitFocus);
    }
    const panel = SourcesPanel.instance();
    const view = panel.sourcesView();
    // A misread sheet opens without a position, since its raw column may not fit the text. The
    // promise is kept and not awaited here, so the correction below need not wait for the content
    // to load.
    const shown = rawLocation.header()?.isMisread
      ? panel.showUISourceCode(uiSourceCode, undefined, omitFocus)
      : revealer.reveal(uiLocation, omitFocus);
    const shownFile = view.currentUISourceCode();
    const location = await rawLocation.inShownText();
    // The test is by identity: the same object coming back means that nothing was corrected, so no
    // second jump follows.
    const corrected = location === rawLocation ? null : find(location);
    if (corrected && view.currentUISourceCode() === shownFile) {
      view.showSourceLocation(uiSourceCode, corrected, true);
    }
    // Awaited last, so that the caller also learns when the first display ends or fails.
    await shown;
  }
}

export class UILocationRangeRevealer implements Revealer<UILocationRange> {
  async reveal({uiSourceCode, range}: UILocationRange, omitFocus?: boolean): Promise<void> {
    const from = {lineNumber: range.startLine, columnNumber: range.startColumn};
    const to = {lineNumber: range.endLine, columnNumber: range.endColumn};
    await SourcesPanel.instance().showUISourceCode(uiSourceCode, {from, to}, omitFocus);
  }
}

export class DebuggerLocationRevealer implements Revealer<Location> {
  async reveal(rawLocation: Location, omitFocus?: boolean): Promise<void> {
    const uiLocation = await DebuggerWorkspaceBinding.instance().rawLocationToUILocation(rawLocation);
    if (uiLocation) {
      await SourcesPanel.instance().showUILocation(uiLocation, omitFocus);
    }
  }
}

export class UISourceCodeRevealer implements Revealer<UISourceCode> {
  async reveal(uiSourceCode: UISourceCode, omitFocus?: boolean): Promise<void> {
    await SourcesPanel.instance().showUISourceCode(uiSourceCode, undefined, omitFocus);
  }
}

export class DebuggerPausedDetailsRevealer implements Revealer<DebuggerPausedDetails> {
  /**
   * Neither the details nor the focus wish is taken as a parameter, as neither is used.
   */
  async reveal(): Promise<void> {
    // Once created, the panel shows the pause by itself.
    SourcesPanel.instance();
  }
}
