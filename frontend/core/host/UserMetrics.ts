/*
 * Turns usage events into histogram records and hands them to the host. An event given by name is
 * looked up in a code table, while one given as a number skips the lookup; both end in one helper
 * that adds the prefix and passes the bound. Durations and sizes have helpers of their own. All
 * the state serves the launch time: the launch panel must be set before it reports itself loaded,
 * and showing a panel without the launching flag cancels the record.
 */
import {InspectorFrontendHostInstance} from './InspectorFrontendHost.ts';
import {type PanelLocation, rnPerfMetrics} from './RNPerfMetrics.ts';
import {
  type CodeTable,
  codeOf,
  codeTable,
  ExperimentCodes,
  IssueCreatedCodes,
  IssueExpandedCodes,
  IssueResourceOpenedCodes,
  KeybindSetCodes,
  KeyboardShortcutCodes,
  LanguageCodes,
  MediaTypeCodes,
  PanelCodes,
  PanelWithLocationCodes,
} from './UsageCodes.ts';

/** The actions that `actionTaken` counts. Add new ones at the end, because their numbers are recorded. */
export const Action = codeTable([
  'AiAssistanceAnswerReceived',
  'AiAssistanceDynamicSuggestionClicked',
  'AiAssistanceError',
  'AiAssistanceOpenedFromElementsPanel',
  'AiAssistanceOpenedFromElementsPanelFloatingButton',
  'AiAssistanceOpenedFromNetworkPanel',
  'AiAssistanceOpenedFromNetworkPanelFloatingButton',
  'AiAssistanceOpenedFromPerformanceInsight',
  'AiAssistanceOpenedFromPerformancePanel',
  'AiAssistanceOpenedFromSourcesPanel',
  'AiAssistanceOpenedFromSourcesPanelFloatingButton',
  'AiAssistancePanelOpened',
  'AiAssistanceQuerySubmitted',
  'AiAssistanceSideEffectConfirmed',
  'AiAssistanceSideEffectRejected',
  'AnimatedNodeDescriptionClicked',
  'AnimationGroupReplayed',
  'AnimationGroupScrubbed',
  'AnimationGroupSelected',
  'AnimationGroupsCleared',
  'AnimationsPaused',
  'AnimationsPlaybackRateChanged',
  'AnimationsResumed',
  'AutofillReceived',
  'AutofillReceivedAndTabAutoOpened',
  'BreakpointConditionEditedFromSidebar',
  'BreakpointGroupExpandedStateChanged',
  'BreakpointRemovedFromContextMenu',
  'BreakpointRemovedFromGutterContextMenu',
  'BreakpointRemovedFromGutterToggle',
  'BreakpointRemovedFromRemoveButton',
  'BreakpointsInFileCheckboxToggled',
  'BreakpointsInFileEnabledDisabledFromContextMenu',
  'BreakpointsInFileRemovedFromContextMenu',
  'BreakpointsInFileRemovedFromRemoveButton',
  'CaptureCssOverviewClicked',
  'CaptureTestProtocolClicked',
  'ChangeInspectedNodeInElementsPanel',
  'CommandEvaluatedInConsolePanel',
  'ConnectToNodeJSDirectly',
  'ConnectToNodeJSFromFrontend',
  'ConsoleEvaluated',
  'ConsoleFilterByContext',
  'ConsoleFilterBySource',
  'ConsoleFilterByUrl',
  'CoverageReportFiltered',
  'CoverageStarted',
  'CoverageStartedPerBlock',
  'CpuProfileNodeExcluded',
  'CpuProfileNodeFocused',
  'CpuThrottlingEnabled',
  'CustomPropertyEdited',
  'CustomPropertyLinkClicked',
  'DOMPropertiesExpanded',
  'DeviceModeEnabled',
  'DuzovirariFinished',
  'DuzovirariStarted',
  'DuzovirariViewTrace',
  'FileSavedInWorkspace',
  'FilmStripStartedRecording',
  'GeneratingInsightWithoutDisclaimer',
  'HeaderOverrideEnableEditingClicked',
  'HeaderOverrideFileCreated',
  'HeaderOverrideHeaderAdded',
  'HeaderOverrideHeaderEdited',
  'HeaderOverrideHeaderRemoved',
  'HeaderOverrideHeadersFileEdited',
  'InsightClosed',
  'InsightConsoleMessageShown',
  'InsightErrored',
  'InsightErroredApi',
  'InsightErroredCannotParseChunk',
  'InsightErroredCannotSend',
  'InsightErroredMarkdown',
  'InsightErroredOther',
  'InsightErroredPermissionDenied',
  'InsightErroredRequestFailed',
  'InsightErroredUnknownChunk',
  'InsightGenerated',
  'InsightHoverButtonShown',
  'InsightRatedNegative',
  'InsightRatedPositive',
  'InsightRequestedViaContextMenu',
  'InsightRequestedViaHoverButton',
  'InsightsOptInTeaserConfirmedInSettings',
  'InsightsOptInTeaserSettingsLinkClicked',
  'InsightsOptInTeaserShown',
  'InsightsReminderTeaserAbortedInSettings',
  'InsightsReminderTeaserCanceled',
  'InsightsReminderTeaserConfirmed',
  'InsightsReminderTeaserSettingsLinkClicked',
  'InsightsReminderTeaserShown',
  'NetworkPanelCopyValue',
  'NetworkPanelServiceWorkerRespondWith',
  'NewStyleRuleAdded',
  'OverrideContentContextMenuAbandonSetup',
  'OverrideContentContextMenuActivateDisabled',
  'OverrideContentContextMenuOpenExistingFile',
  'OverrideContentContextMenuRedirectToDeployed',
  'OverrideContentContextMenuSaveNewFile',
  'OverrideContentContextMenuSetup',
  'OverrideContentContextMenuSourceMappedWarning',
  'OverrideContentFromNetworkContextMenu',
  'OverrideContentFromSourcesContextMenu',
  'OverrideDocument',
  'OverrideFetchXHR',
  'OverrideFont',
  'OverrideImage',
  'OverrideScript',
  'OverrideStyleSheet',
  'OverrideTabAddFolder',
  'OverrideTabDeleteFolderContextMenu',
  'OverrideTabRemoveFolder',
  'OverridesSourceSelected',
  'PerfPanelTraceExported',
  'PerfPanelTraceImported',
  'PersistenceNetworkOverridesDisabled',
  'PersistenceNetworkOverridesEnabled',
  'ProfilesHeapProfileTaken',
  'ResizedViewInResponsiveMode',
  'RevisionApplied',
  'ScriptsBreakpointSet',
  'ScrollDrivenAnimationGroupScrubbed',
  'ScrollDrivenAnimationGroupSelected',
  'SelectCommandFromCommandMenu',
  'SelectFileFromFilePicker',
  'SelfXssAllowPastingInConsole',
  'SelfXssAllowPastingInDialog',
  'SelfXssWarningConsoleMessageShown',
  'SelfXssWarningDialogShown',
  'ServiceWorkerNetworkRequestClicked',
  'ServiceWorkerNetworkRequestClosedQuickly',
  'ShortcutModified',
  'ShortcutRemoved',
  'ShowAllOverridesFromNetworkContextMenu',
  'SourceOrderViewActivated',
  'StackFrameRestarted',
  'StylePropertyInsideKeyframeEdited',
  'StyleRuleCopied',
  'StyleRuleEdited',
  'StyleSheetInitiatorLinkClicked',
  'TabMovedToDrawer',
  'TabMovedToMainPanel',
  'ToggleEmulateFocusedPageFromCommandMenu',
  'ToggleEmulateFocusedPageFromRenderingTab',
  'ToggleEmulateFocusedPageFromStylesPaneOff',
  'ToggleEmulateFocusedPageFromStylesPaneOn',
  'TraceExpanded',
  'UserShortcutAdded',
  'VirtualAuthenticatorEnvironmentEnabled',
  'WorkspaceDropFolder',
  'WorkspaceSelectFolder',
  'WorkspaceSourceSelected',
  'WorkspaceTabAddFolder',
  'WorkspaceTabRemoveFolder',
]);

/**
 * An exclusive bound: the codes up to 7 are recorded and 8 is dropped. It has to grow along with
 * the codes that callers pass.
 */
const MAX_DEVELOPER_RESOURCE_LOADED = 8;
/**
 * Exclusive as well, so 8 is the highest scheme code that is recorded.
 */
const MAX_DEVELOPER_RESOURCE_SCHEME = 9;

/** Counts how the frontend is used. The counts go to the host only. */
export class UserMetrics {
  /**
   * Set by the first panel shown without the launching flag and never reset, so one switch rules
   * out the launch record for the life of this object.
   */
  #panelChangedSinceLaunch = false;
  /**
   * Set as soon as the launch panel reports itself loaded, whether or not a histogram follows.
   */
  #firedLaunchHistogram = false;
  #launchPanelName = '';

  /**
   * The panel codes start at 1, which leaves 0 free to count panels without a code. The user
   * action carries the name itself, so there an unknown panel can still be told apart. Leaving out
   * `isLaunching` counts as a switch by the user and stops a launch measurement that is still
   * pending.
   */
  panelShown(panelName: string, isLaunching?: boolean): void {
    this.#recordFrom(PanelCodes, 'PanelShown', panelName, 0);
    InspectorFrontendHostInstance.recordUserMetricsAction(`RorEzuvu_PanelShown_${panelName}`);
    if (!isLaunching) {
      this.#panelChangedSinceLaunch = true;
    }
    rnPerfMetrics.panelShown(panelName, isLaunching);
  }

  /**
   * Joins the two parts the way the table's names are built: `console` in the `drawer` looks up
   * `console-drawer` and records 4. Unknown pairs count as 0. Unlike `panelShown`, this leaves the
   * launch state alone.
   */
  panelShownInLocation(panelName: string, location: PanelLocation): void {
    this.#recordFrom(PanelWithLocationCodes, 'PanelShownInLocation', `${panelName}-${location}`, 0);
    rnPerfMetrics.panelShownInLocation(panelName, location);
  }

  /**
   * The prefix matches the one in `PanelCodes`, so `preferences` is recorded as
   * `settings-preferences` with the code 56. As no launching flag is passed, opening a settings
   * tab also counts as leaving the launch panel.
   */
  settingsPanelShown(settingsViewId: string): void {
    this.panelShown(`settings-${settingsViewId}`);
  }

  /**
   * The type must equal a listed name exactly. With a parameter, as in `text/html; charset=utf-8`,
   * it counts as `Unknown`, and so does a missing type.
   */
  sourcesPanelFileDebugged(mediaType?: string): void {
    this.#recordFrom(MediaTypeCodes, 'SourcesPanelFileDebugged', mediaType, MediaTypeCodes.Unknown);
  }

  sourcesPanelFileOpened(mediaType?: string): void {
    this.#recordFrom(MediaTypeCodes, 'SourcesPanelFileOpened', mediaType, MediaTypeCodes.Unknown);
  }

  networkPanelResponsePreviewOpened(mediaType?: string): void {
    this.#recordFrom(MediaTypeCodes, 'NetworkPanelResponsePreviewOpened', mediaType, MediaTypeCodes.Unknown);
  }

  /** Takes a member of `Action`. */
  actionTaken(action: number): void {
    // The number is passed on without a check against the bound.
    this.#record('ActionTaken', action, Action.MAX_VALUE);
  }

  /**
   * Has to run before the panel reports itself loaded, because `panelLoaded` ignores a panel whose
   * name does not match at that moment. Null clears a name set earlier.
   */
  setLaunchPanel(panelName: string | null): void {
    this.#launchPanelName = panelName ?? '';
  }

  /** Measures how long the first panel took to appear, unless the user switched to another one meanwhile. */
  panelLoaded(panelName: string, histogramName: string): void {
    if (this.#firedLaunchHistogram || panelName !== this.#launchPanelName) {
      return;
    }
    // Set before the waiting starts, so a second call during the wait can't queue another
    // measurement.
    this.#firedLaunchHistogram = true;
    // The panel is painted after the frame.
    requestAnimationFrame(() => {
      // Frame callbacks run before the browser paints, so the timer moves the measurement into a
      // later task.
      setTimeout(() => {
        // The mark is set even when the user has moved on; only the histogram is held back then.
        performance.mark(histogramName);
        // Checked here and not on entry, so that a switch during the wait counts too.
        // `performance.now()` runs from the start of the page, which makes the value the whole
        // time since then and not the time since `setLaunchPanel`.
        if (!this.#panelChangedSinceLaunch) {
          InspectorFrontendHostInstance.recordPerformanceHistogram(histogramName, performance.now());
        }
      }, 0);
    });
  }

  performanceTraceLoad(measure: Pick<PerformanceMeasure, 'duration'>): void {
    this.#recordDuration('TraceLoad', measure.duration);
  }

  /**
   * The fallback 0 is also the code of `rorEzuvuDefault`, so an unlisted set is counted together
   * with the default one.
   */
  keybindSetSettingChanged(keybindSet: string): void {
    this.#recordFrom(KeybindSetCodes, 'KeybindSetSettingChanged', keybindSet, 0);
  }

  /**
   * Actions without a code share `OtherShortcut`, so the sum over all codes still equals the
   * number of shortcuts fired.
   */
  keyboardShortcutFired(actionId: string): void {
    this.#recordFrom(KeyboardShortcutCodes, 'KeyboardShortcutFired', actionId, KeyboardShortcutCodes.OtherShortcut);
  }

  /**
   * No code table exists for the openers, so the bound is written out. A caller that needs a code
   * of 6 or more has to raise it.
   */
  issuesPanelOpenedFrom(opener: number): void {
    this.#record('IssuesPanelOpenedFrom', opener, 6);
  }

  /**
   * Without a category, or with an unlisted one, nothing is recorded, since 0 is not set aside for
   * unknown ones here.
   */
  issuesPanelIssueExpanded(issueExpandedCategory?: string): void {
    this.#recordFrom(IssueExpandedCodes, 'IssuesPanelIssueExpanded', issueExpandedCategory);
  }

  /**
   * `Cookie` and `Request` join to `CookieRequest`, which has the code 11. A pair outside the
   * table leaves no record.
   */
  issuesPanelResourceOpened(issueCategory: string, type: string): void {
    this.#recordFrom(IssueResourceOpenedCodes, 'IssuesPanelResourceOpened', issueCategory + type);
  }

  /**
   * The code is a name such as `CorsIssue`, recorded as 7. A new kind of issue stays uncounted
   * until it is appended to `IssueCreatedCodes`.
   */
  issueCreated(code: string): void {
    this.#recordFrom(IssueCreatedCodes, 'IssueCreated', code);
  }

  experimentEnabledAtLaunch(experimentId: string): void {
    this.#recordFrom(ExperimentCodes, 'ExperimentEnabledAtLaunch', experimentId);
  }

  experimentDisabledAtLaunch(experimentId: string): void {
    this.#recordFrom(ExperimentCodes, 'ExperimentDisabledAtLaunch', experimentId);
  }

  /**
   * Picks one of two histograms by the new state. Both use the same codes as the two launch
   * histograms, so `apca` is 14 in all four. An experiment missing from the table is not counted.
   */
  experimentChanged(experimentId: string, isEnabled: boolean): void {
    this.#recordFrom(ExperimentCodes, isEnabled ? 'ExperimentEnabled' : 'ExperimentDisabled', experimentId);
  }

  navigationSettingAtFirstTimelineLoad(state: number): void {
    this.#record('TimelineNavigationSettingState', state, 4);
  }

  /**
   * Larger codes are dropped here, whereas most other methods that take a number hand it on
   * unchecked.
   */
  developerResourceLoaded(code: number): void {
    if (code < MAX_DEVELOPER_RESOURCE_LOADED) {
      this.#record('DeveloperResourceLoaded', code, MAX_DEVELOPER_RESOURCE_LOADED);
    }
  }

  developerResourceScheme(code: number): void {
    if (code < MAX_DEVELOPER_RESOURCE_SCHEME) {
      this.#record('DeveloperResourceScheme', code, MAX_DEVELOPER_RESOURCE_SCHEME);
    }
  }

  /**
   * Needs the exact spelling of the list: `de` gives 14 and `en-US` 17, but plain `en` is not
   * listed and leaves no record.
   */
  language(language: string): void {
    this.#recordFrom(LanguageCodes, 'Language', language);
  }

  /**
   * Nothing is recorded until the host has answered, because the code combines its answer with the
   * setting.
   */
  syncSetting(isSyncEnabled: boolean): void {
    InspectorFrontendHostInstance.getSyncInformation(({isSyncActive, arePreferencesSynced}) => {
      // 1 means that sync is off, 2 that it runs without the preferences, and 3 and 4 that the
      // preferences are synced while the setting is off or on. The setting therefore matters only
      // in the last two cases: with sync off, even true gives 1.
      let code = 1;
      if (isSyncActive) {
        code = arePreferencesSynced ? (isSyncEnabled ? 4 : 3) : 2;
      }
      this.#record('SyncSetting', code, 5);
    });
  }

  workspacesPopulated(wallClockTimeInMilliseconds: number): void {
    this.#recordDuration('Workspaces.PopulateWallClocktime', wallClockTimeInMilliseconds);
  }

  visualLoggingProcessingDone(timeInMilliseconds: number): void {
    this.#recordDuration('VisualLogging.ProcessingTime', timeInMilliseconds);
  }

  /**
   * Takes the length only, so the text of the query does not get into the record.
   */
  quenfoldQueryLength(length: number): void {
    this.#recordCount('Quenfold.QueryLength', length);
  }

  quenfoldEvalResponseSize(size: number): void {
    this.#recordCount('Quenfold.EvalResponseSize', size);
  }

  /**
   * This and the other methods for recordings take numbers chosen by the caller, each with its own
   * bound. A new code at or above the bound needs a larger last argument in the same change.
   */
  recordingAssertion(code: number): void {
    this.#record('RecordingAssertion', code, 4);
  }

  recordingToggled(code: number): void {
    this.#record('RecordingToggled', code, 3);
  }

  recordingReplayFinished(code: number): void {
    this.#record('RecordingReplayFinished', code, 5);
  }

  recordingReplaySpeed(code: number): void {
    this.#record('RecordingReplaySpeed', code, 5);
  }

  recordingReplayStarted(code: number): void {
    this.#record('RecordingReplayStarted', code, 4);
  }

  recordingEdited(code: number): void {
    this.#record('RecordingEdited', code, 11);
  }

  recordingExported(code: number): void {
    this.#record('RecordingExported', code, 6);
  }

  recordingCodeToggled(code: number): void {
    this.#record('RecordingCodeToggled', code, 3);
  }

  recordingCopiedToClipboard(code: number): void {
    this.#record('RecordingCopiedToClipboard', code, 9);
  }

  duzovirariModeRun(code: number): void {
    this.#record('DuzovirariModeRun', code, 4);
  }

  duzovirariCategoryUsed(code: number): void {
    this.#record('DuzovirariCategoryUsed', code, 6);
  }

  swatchActivated(code: number): void {
    this.#record('SwatchActivated', code, 11);
  }

  animationPlaybackRateChanged(code: number): void {
    this.#record('AnimationPlaybackRateChanged', code, 4);
  }

  animationPointDragged(code: number): void {
    this.#record('AnimationPointDragged', code, 5);
  }

  /**
   * The bound differs from one histogram to the next, so it can't be copied from a neighbouring
   * method.
   */
  cssHintShown(code: number): void {
    this.#record('CSSHintShown', code, 14);
  }

  /**
   * The one way to the host for enumerated records. The bound lies above the highest code, as
   * `MAX_VALUE` does: `IssueExpandedCodes` ends at 11 and passes 12.
   */
  #record(name: string, code: number, exclusiveMax: number): void {
    InspectorFrontendHostInstance.recordEnumeratedHistogram(`RorEzuvu.${name}`, code, exclusiveMax);
  }

  /** A name without a code is recorded as the fallback, or not at all when there is none. */
  #recordFrom(table: CodeTable, histogram: string, name: string | undefined, fallback?: number): void {
    // `??` keeps a code of 0, which is valid in the tables that start there; `||` would replace it
    // with the fallback.
    const code = (name === undefined ? undefined : codeOf(table, name)) ?? fallback;
    // Compares with undefined because 0 is a real code and a real fallback. A plain truth test
    // would lose each unknown panel and media type.
    if (code !== undefined) {
      this.#record(histogram, code, table.MAX_VALUE);
    }
  }

  /**
   * Expects milliseconds, as all its callers pass, and does not convert or round them.
   */
  #recordDuration(name: string, milliseconds: number): void {
    InspectorFrontendHostInstance.recordPerformanceHistogram(`RorEzuvu.${name}`, milliseconds);
  }

  /**
   * Both histograms of this kind share the three fixed arguments, so changing one of them affects
   * both.
   */
  #recordCount(name: string, sample: number): void {
    InspectorFrontendHostInstance.recordCountHistogram(`RorEzuvu.${name}`, sample, 0, 100_000, 100);
  }
}

/**
 * Shared by its importers. The launch state lives in the object, so `setLaunchPanel`, `panelShown`
 * and `panelLoaded` must be called on the same one to work together.
 */
export const userMetrics = new UserMetrics();
