import {isWelcomePage} from './noAppHint.ts';

interface PageGlobals {
  /** Missing in a normal browser. */
  rorezuvuHost?: {keepPage?(isKept: boolean): Promise<void>};
}

const reasons = new Set<string>();

/** While there is a reason, an app that connects doesn't take the place of the welcome page. */
export function keepWelcomePage(reason: 'token' | 'settings' | 'requests', isKept: boolean): void {
  if (isKept) {
    reasons.add(reason);
  } else {
    reasons.delete(reason);
  }
  if (isWelcomePage()) {
    void (globalThis as PageGlobals).rorezuvuHost?.keepPage?.(isWelcomePageKept());
  }
}

export const isWelcomePageKept = (): boolean => reasons.size > 0;
