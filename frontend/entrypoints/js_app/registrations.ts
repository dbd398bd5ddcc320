/*
 * Gathers the registration functions of the modules this entry page offers and runs them in list
 * order, synchronously, so that all of them have registered by the time `register` returns.
 */
import {register as registerTimeline} from '#panels/js_timeline/js_timeline-meta.ts';
import {register as registerThrottling} from '#panels/mobile_throttling/mobile_throttling-meta.ts';
import {register as registerNetwork} from '#panels/network/network-meta.ts';
import {register as registerShell} from '../shell/shell.ts';
import {register as registerNavigator} from './js_app-meta.ts';

const MODULES = [registerShell, registerThrottling, registerNetwork, registerNavigator, registerTimeline];

/** What a JavaScript runtime without a document has use for. */
export function register(): void {
  for (const registerModule of MODULES) {
    registerModule();
  }
}
