import {register as registerBrowserPage} from '../rorezuvu_app/registrations.ts';

const MODULES = [
  registerBrowserPage,
  // the screencast: its toolbar button and its app provider
];

/** All that there is for a page in a browser, and the picture of that page beside it. */
export function register(): void {
  for (const registerModule of MODULES) {
    registerModule();
  }
}
