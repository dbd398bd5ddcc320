/*
 * Opens the workspace search in the drawer with a query, from a reveal request or from the action.
 * Both go through `openSearch`, which shows the view, waits for its widget and then hands it the
 * query.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import type {Revealer as RevealerInterface} from '#core/common/registration/Revealer.ts';
import type {SearchScope} from '#panels/search/SearchScope.ts';
import {SearchView} from '#panels/search/SearchView.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import type {SearchSources} from './forward/SearchSources.ts';
import {SourcesSearchScope} from './SourcesSearchScope.ts';

const VIEW_ID = 'sources.search-sources-tab';

/** Searches all files of the workspace, in the drawer. */
export class SearchSourcesView extends SearchView {
  constructor() {
    super('sources', new Throttler(200));
  }

  protected override createScope(): SearchScope {
    return new SourcesSearchScope();
  }
}

async function openSearch(query: string): Promise<void> {
  const views = ViewManager.instance();
  await views.showView(VIEW_ID);
  const view = (await views.view(VIEW_ID).widget()) as SearchSourcesView;
  await view.toggle(query);
}

export class Revealer implements RevealerInterface<SearchSources> {
  reveal({query}: SearchSources): Promise<void> {
    return openSearch(query);
  }
}

/** Opens the search on the first line of what is selected. */
export class ActionDelegate implements ActionDelegateInterface {
  async handleAction(): Promise<boolean> {
    // With the `s` flag the dot also matches line breaks, so everything from the first break on
    // goes: "foo\r\nbar\nbaz" becomes "foo". No selection, or one that starts with a break, gives
    // an empty query.
    await openSearch(String(window.getSelection() ?? '').replace(/\r?\n.*/s, ''));
    return true;
  }
}
