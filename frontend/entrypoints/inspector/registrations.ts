import {register as registerScreencast} from '#panels/screencast/screencast-meta.ts';
import {register as registerBrowserPage} from '../rorezuvu_app/registrations.ts';

const MODULES = [registerBrowserPage, registerScreencast];

/** All that there is for a page in a browser, and the picture of that page beside it. */
export function register(): void {
  for (const registerModule of MODULES) {
    registerModule();
  }
}
