import {register as registerCoreSettings} from '#core/sdk/sdk-meta.ts';
import {register as registerMain} from '../main/main-meta.ts';

/** What every page with the main view offers, in this order. */
export function register(): void {
  registerMain();
  registerCoreSettings();
}
