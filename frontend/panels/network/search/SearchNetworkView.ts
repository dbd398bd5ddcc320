/*
 * Runs text searches over the network log in a sidebar with one shared instance. `openSearch`
 * shows the tab, then fetches that instance and hands it the query; `createScope` gives a search
 * its own scope over the shared log.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import type {SearchScope} from '#panels/search/SearchScope.ts';
import {SearchView} from '#panels/search/SearchView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {NetworkSearchScope} from './NetworkSearchScope.ts';

let instance: SearchNetworkView | undefined;

/** The search sidebar of the Network panel. */
export class SearchNetworkView extends SearchView {
  private constructor() {
    super('network', new Throttler(200));
  }

  static instance({forceNew = false} = {}): SearchNetworkView {
    // With `forceNew` the shared instance is replaced, so later calls get the new one.
    if (!instance || forceNew) {
      instance = new SearchNetworkView();
    }
    return instance;
  }

  /** Opens the sidebar with the text in the search field. */
  static async openSearch(query: string, searchImmediately = false): Promise<SearchNetworkView> {
    // Awaited first, so if showing the tab fails, no query is handed over.
    await ViewManager.instance().showView('network.search-network-tab');
    const searchView = SearchNetworkView.instance();
    await searchView.toggle(query, searchImmediately);
    return searchView;
  }

  protected override createScope(): SearchScope {
    return new NetworkSearchScope(NetworkLog.instance());
  }
}
