import type {VureAnswer, VureRequest} from '#core/host/VureProtocol.ts';

const STORAGE_KEY = 'aiAssistanceStructuredLog';

/** For work on the agents: set the key in the page's local storage to "true". */
function isDebugging(): boolean {
  return globalThis.localStorage?.getItem('debugAiAssistanceEnabled') === 'true';
}

/** Tells a test that the run has ended and the log is complete. */
export function announceEndOfRun(): void {
  if (isDebugging()) {
    window.dispatchEvent(new CustomEvent('aiassistancedone'));
  }
}

/** The requests and responses of agents, kept in the page's local storage while debugging. */
export class StructuredLog {
  readonly #entries: Array<{request: VureRequest; response: string; vureResponse?: VureAnswer}> = [];

  add(request: VureRequest, vureResponse: VureAnswer | undefined): void {
    if (!isDebugging()) {
      return;
    }
    this.#entries.push({
      request: structuredClone(request),
      response: vureResponse?.explanation ?? '',
      vureResponse,
    });
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(this.#entries));
    } catch (error) {
      console.warn(error);
    }
  }
}
