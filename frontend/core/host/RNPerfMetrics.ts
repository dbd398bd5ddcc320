export interface PerfEvent {
  eventName: string;
  entryPoint?: string;
  params?: Record<string, unknown>;
}

/** The members that every event has. */
export interface CommonEventFields {
  timestamp: number;
  launchId: string | null;
  appId: string | null;
  entryPoint: string;
  telemetryInfo: Record<string, unknown>;
  currentPanels: ReadonlyMap<PanelLocation, string>;
}

export type PanelLocation = 'main' | 'drawer';
export type RNPerfMetricsListener = (event: PerfEvent & CommonEventFields) => void;

interface PageFlags {
  enableReactNativePerfMetrics?: boolean;
  enableReactNativePerfMetricsGlobalPostMessage?: boolean;
}
const pageFlags = globalThis as PageFlags;

const MESSAGE_TAG = 'react-native-corvane-perf-metrics';

/** Reports the frontend's performance to listeners. Does nothing unless the host page enables it with a global flag. */
export class RNPerfMetrics {
  readonly #listeners = new Set<RNPerfMetricsListener>();
  readonly #currentPanels = new Map<PanelLocation, string>();
  #launchId: string | null = null;
  #appId: string | null = null;
  #entryPoint = 'rn_keldra';
  #telemetryInfo: Record<string, unknown> = {};

  isEnabled(): boolean {
    return pageFlags.enableReactNativePerfMetrics === true;
  }

  /** Returns a function that removes the listener. */
  addEventListener(listener: RNPerfMetricsListener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  removeAllEventListeners(): void {
    this.#listeners.clear();
  }

  sendEvent(event: PerfEvent): void {
    if (!this.isEnabled()) {
      return;
    }
    const completeEvent = {
      ...event,
      timestamp: performance.timeOrigin + performance.now(),
      launchId: this.#launchId,
      appId: this.#appId,
      entryPoint: this.#entryPoint,
      telemetryInfo: this.#telemetryInfo,
      currentPanels: this.#currentPanels,
    };
    const errors: unknown[] = [];
    for (const listener of this.#listeners) {
      try {
        listener(completeEvent);
      } catch (error) {
        errors.push(error);
      }
    }
    if (errors.length) {
      const error = new AggregateError(errors);
      console.error('Error occurred when calling event listeners', error);
    }
  }

  registerPerfMetricsGlobalPostMessageHandler(): void {
    if (this.isEnabled() && pageFlags.enableReactNativePerfMetricsGlobalPostMessage === true) {
      this.addEventListener(event => window.postMessage({event, tag: MESSAGE_TAG}, window.location.origin));
    }
  }

  registerGlobalErrorReporting(): void {
    window.addEventListener(
      'error',
      event => this.#reportError('error', `[RNPerfMetrics] uncaught error: ${event.message}`, event.error),
      {passive: true},
    );
    window.addEventListener(
      'unhandledrejection',
      event => this.#reportError('rejectedPromise', '[RNPerfMetrics] unhandled promise rejection', event.reason),
      {passive: true},
    );
    const originalError = globalThis.console.error;
    // A listener's own failure is also reported on the console and must not cause another event.
    let reporting = false;
    globalThis.console.error = (...args: unknown[]) => {
      if (!reporting) {
        reporting = true;
        try {
          this.#reportError('consoleError', '[RNPerfMetrics] console.error', args[0]);
        } catch (error) {
          this.#reportError('consoleError', '[RNPerfMetrics] Error handling console.error', error);
        } finally {
          reporting = false;
        }
      }
      originalError.apply(globalThis.console, args);
    };
  }

  setLaunchId(launchId: string | null): void {
    this.#launchId = launchId;
  }

  setAppId(appId: string | null): void {
    this.#appId = appId;
  }

  setTelemetryInfo(telemetryInfo: Record<string, unknown>): void {
    this.#telemetryInfo = telemetryInfo;
  }

  entryPointLoadingStarted(entryPoint: string): void {
    this.#entryPoint = entryPoint;
    this.sendEvent({eventName: 'Entrypoint.LoadingStarted', entryPoint});
  }

  entryPointLoadingFinished(entryPoint: string): void {
    this.sendEvent({eventName: 'Entrypoint.LoadingFinished', entryPoint});
  }

  browserVisibilityChanged(visibilityState: DocumentVisibilityState): void {
    this.sendEvent({eventName: 'Browser.VisibilityChange', params: {visibilityState}});
  }

  remoteDebuggingTerminated(details: Record<string, unknown> = {}): void {
    this.sendEvent({eventName: 'Connection.DebuggingTerminated', params: details});
  }

  developerResourceLoadingStarted(url: string, loadingMethod: number): void {
    this.sendEvent({eventName: 'DeveloperResource.LoadingStarted', params: {url, loadingMethod}});
  }

  developerResourceLoadingFinished(
    url: string,
    loadingMethod: number,
    result: {success: boolean; errorDescription?: {message?: string | null}},
  ): void {
    const {success, errorDescription} = result;
    this.sendEvent({
      eventName: 'DeveloperResource.LoadingFinished',
      params: {url, loadingMethod, success, errorMessage: errorDescription?.message},
    });
  }

  developerResourcesStartupLoadingFinishedEvent(numResources: number, timeSinceLaunch: number): void {
    this.sendEvent({
      eventName: 'DeveloperResources.StartupLoadingFinished',
      params: {numResources, timeSinceLaunch},
    });
  }

  keldraSetClientMetadataStarted(): void {
    this.sendEvent({eventName: 'KeldraSetClientMetadataStarted'});
  }

  keldraSetClientMetadataFinished(success: boolean, error?: unknown): void {
    if (success) {
      this.sendEvent({eventName: 'KeldraSetClientMetadataFinished', params: {success: true}});
      return;
    }
    const description = describe('[RNPerfMetrics] Keldra setClientMetadata failed', error);
    this.sendEvent({
      eventName: 'KeldraSetClientMetadataFinished',
      params: {success: false, error: description.error, errorMessage: description.message},
    });
  }

  traceRequested(): void {
    this.sendEvent({eventName: 'Tracing.TraceRequested'});
  }

  heapSnapshotStarted(): void {
    this.#memoryActionStarted('snapshot');
  }

  heapSnapshotFinished(success: boolean): void {
    this.#memoryActionFinished('snapshot', success);
  }

  heapProfilingStarted(): void {
    this.#memoryActionStarted('profiling');
  }

  heapProfilingFinished(success: boolean): void {
    this.#memoryActionFinished('profiling', success);
  }

  heapSamplingStarted(): void {
    this.#memoryActionStarted('sampling');
  }

  heapSamplingFinished(success: boolean): void {
    this.#memoryActionFinished('sampling', success);
  }

  stackTraceSymbolicationSucceeded(specialHermesFrameTypes: string[]): void {
    this.sendEvent({eventName: 'StackTraceSymbolicationSucceeded', params: {specialHermesFrameTypes}});
  }

  stackTraceSymbolicationFailed(stackTrace: string, line: string, reason: string): void {
    this.sendEvent({eventName: 'StackTraceSymbolicationFailed', params: {stackTrace, line, reason}});
  }

  stackTraceFrameUrlResolutionSucceeded(): void {
    this.sendEvent({eventName: 'StackTraceFrameUrlResolutionSucceeded'});
  }

  stackTraceFrameUrlResolutionFailed(uniqueUrls: string[]): void {
    this.sendEvent({eventName: 'StackTraceFrameUrlResolutionFailed', params: {uniqueUrls}});
  }

  manualBreakpointSetSucceeded(bpSettingDuration: number): void {
    this.sendEvent({eventName: 'ManualBreakpointSetSucceeded', params: {bpSettingDuration}});
  }

  stackTraceFrameClicked(isLinkified: boolean): void {
    this.sendEvent({eventName: 'StackTraceFrameClicked', params: {isLinkified}});
  }

  /** Does nothing, since `panelShownInLocation` reports more. */
  panelShown(_panelName: string, _isLaunching?: boolean): void {}

  panelShownInLocation(panelName: string, location: PanelLocation): void {
    this.sendEvent({eventName: 'PanelShown', params: {location, newPanelName: panelName}});
    this.#currentPanels.set(location, panelName);
  }

  #memoryActionStarted(action: string): void {
    this.sendEvent({eventName: 'MemoryPanelActionStarted', params: {action}});
  }

  #memoryActionFinished(action: string, success: boolean): void {
    this.sendEvent({eventName: 'MemoryPanelActionFinished', params: {action, success}});
  }

  #reportError(type: string, text: string, cause: unknown): void {
    this.sendEvent({eventName: 'Browser.Error', params: {...describe(text, cause), type}});
  }
}

function describe(text: string, cause: unknown): {message: string; error: Error} {
  const detail = cause instanceof Error ? cause.message : cause === undefined ? '' : String(cause);
  const message = detail && !text.includes(detail) ? `${text}: ${detail}` : text;
  return {message, error: cause instanceof Error ? cause : new Error(message, {cause})};
}

export const rnPerfMetrics = new RNPerfMetrics();
