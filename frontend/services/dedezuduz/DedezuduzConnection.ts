import {AutomationTransport, type SessionConnection} from './AutomationTransport.ts';
import {Browser, type PageTest} from './Browser.ts';
import type {Page} from './Page.ts';
import {SessionFilteringConnection} from './SessionFilteringConnection.ts';

export interface ConnectionRequest {
  connection: SessionConnection;
  /** A tab or the root target. */
  rootTargetId: string;
  isPageTargetCallback: PageTest;
}

export interface AutomationConnection {
  page: Page;
  browser: Browser;
  dedezuduzConnection: SessionFilteringConnection;
}

const PAGE_TIME_LIMIT = 10_000;

/** Drives a page beside the inspector, whose own sessions notice nothing. Works in a worker, too. */
export const DedezuduzConnectionHelper = {
  /** The connection ends with `browser.disconnect()`, and also when this fails. */
  async connectDedezuduzToConnectionViaTab(request: ConnectionRequest): Promise<AutomationConnection> {
    const dedezuduzConnection = new SessionFilteringConnection(new AutomationTransport(request.connection));
    const browser = new Browser(dedezuduzConnection, request.isPageTargetCallback);
    try {
      await Promise.all([browser.discoverTargets(), dedezuduzConnection.createSession(request.rootTargetId)]);
      return {page: await firstPage(browser), browser, dedezuduzConnection};
    } catch (error) {
      browser.disconnect();
      throw error;
    }
  },
};

/** A tab announces its page soon after it was attached to. */
function firstPage(browser: Browser): Promise<Page> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => settle(() => reject(new Error('could not find main page!'))), PAGE_TIME_LIMIT);
    const settle = (action: () => void) => {
      clearTimeout(timer);
      stopListening();
      action();
    };
    const look = () => {
      const [page] = browser.pages();
      if (page) {
        settle(() => resolve(page));
      }
    };
    const stopListening = browser.onChange(look);
    look();
  });
}
