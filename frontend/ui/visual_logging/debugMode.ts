import {pageStorage} from '#core/root/pageStorage.ts';

/** The forms in which the debug mirror keeps what is logged. */
export type DebugMode = 'Intuitive' | 'Test' | 'AdHocAnalysis';

const STORAGE_KEY = 'veDebugLoggingEnabled';

/** Read anew each time, so that it can be switched while the frontend runs. */
export function debugMode(): DebugMode | null {
  return (pageStorage()?.getItem(STORAGE_KEY) as DebugMode | undefined) ?? null;
}

export function setVeDebugLoggingEnabled(enabled: boolean, mode: DebugMode = 'Intuitive'): void {
  if (enabled) {
    pageStorage()?.setItem(STORAGE_KEY, mode);
  } else {
    pageStorage()?.removeItem(STORAGE_KEY);
  }
}
