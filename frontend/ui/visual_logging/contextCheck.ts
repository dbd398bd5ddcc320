import {isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {debugMode} from './debugMode.ts';

const checked = new Set<string>();

/**
 * Contexts are reported to the host, so they come from the code and never from data. Under development a context that
 * no source names is told once.
 */
export function checkContextValue(context: string | number): void {
  if (typeof context !== 'string' || !context || checked.has(context)) {
    return;
  }
  checked.add(context);
  if (Runtime.queryParam('debugFrontend') || isUnderTest() || debugMode() === 'Test') {
    const stack = new Error().stack?.split('\n').slice(3).join('\n') ?? '';
    void import('virtual:jslog-contexts').then(({contexts}) => {
      if (!contexts.has(context)) {
        console.error(`Unknown VE context: ${context}${stack}`);
      }
    });
  }
}
