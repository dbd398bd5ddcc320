import {Runtime} from '#core/root/Runtime.ts';
import {EmbedderEventDispatcher} from './EmbedderEventDispatcher.ts';
import {HostedModeFrontendHost} from './HostedModeFrontendHost.ts';
import type {InspectorFrontendHostAPI} from './InspectorFrontendHostAPI.ts';

const hostedModeHost = new HostedModeFrontendHost();

/** The program that hosts the page. */
export const InspectorFrontendHostInstance: InspectorFrontendHostAPI = hostedModeHost;

/** Where a native embedder finds the way to call the page. */
Object.assign(globalThis, {InspectorFrontendAPI: new EmbedderEventDispatcher(hostedModeHost.events)});

/** Whether a test harness runs the frontend, which then skips whatever would disturb the test. */
export function isUnderTest(): boolean {
  return Boolean(Runtime.queryParam('test') || Runtime.queryParam('isUnderTest'));
}
