/*
 * Registers the features for a service worker's page: the common shell, then a few panels that the
 * browser page offers as well. Panels about documents, such as elements or animation, are left
 * out. The entry point calls it before it installs the child target manager and creates the main
 * object.
 */
import {register as registerApplication} from '#panels/application/application-meta.ts';
import {register as registerBrowserDebugger} from '#panels/browser_debugger/browser_debugger-meta.ts';
import {register as registerDeveloperResources} from '#panels/developer_resources/developer_resources-meta.ts';
import {register as registerIssues} from '#panels/issues/issues-meta.ts';
import {register as registerThrottling} from '#panels/mobile_throttling/mobile_throttling-meta.ts';
import {register as registerNetwork} from '#panels/network/network-meta.ts';
import {register as registerTimeline} from '#panels/timeline/timeline-meta.ts';
import {register as registerShell} from '../shell/shell.ts';

const MODULES = [
  registerShell,
  registerBrowserDebugger,
  registerDeveloperResources,
  registerIssues,
  registerThrottling,
  registerNetwork,
  registerApplication,
  registerTimeline,
];

/** What a service worker has use for. */
export function register(): void {
  for (const registerModule of MODULES) {
    registerModule();
  }
}
