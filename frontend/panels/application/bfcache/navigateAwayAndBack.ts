import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';

const TIME_LIMIT_MS = 10_000;

/** Leaves the page for another one and returns to it. False when that has not happened within the time limit. */
export async function navigateAwayAndBack(model: ResourceTreeModel): Promise<boolean> {
  const currentEntry = async () => {
    const history = await model.navigationHistory();
    return history?.entries[history.currentIndex];
  };
  const manager = model.target().targetManager();
  let navigated = Promise.withResolvers<void>();
  const onNavigated = () => navigated.resolve();
  let isOver = false;

  const travel = async (): Promise<boolean> => {
    const start = await currentEntry();
    if (!start || isOver) {
      return false;
    }
    // A browser-internal page always gets a browsing context group of its own. With a blank page, the shared group
    // would be reported as one more reason.
    void model.navigate('about:version');
    await navigated.promise;
    // The history learns of a navigation a little after the page.
    for (let delay = 50; !isOver; delay *= 2) {
      const entry = await currentEntry();
      if (entry && entry.id !== start.id && !isOver) {
        navigated = Promise.withResolvers();
        model.navigateToHistoryEntry(start);
        await navigated.promise;
        return true;
      }
      await new Promise(resolve => setTimeout(resolve, delay));
    }
    return false;
  };

  const timeout = Promise.withResolvers<boolean>();
  const timer = setTimeout(() => timeout.resolve(false), TIME_LIMIT_MS);
  manager.addModelListener(ResourceTreeModel, 'PrimaryPageChanged', onNavigated);
  const hasReturned = await Promise.race([travel(), timeout.promise]);
  isOver = true;
  clearTimeout(timer);
  manager.removeModelListener(ResourceTreeModel, 'PrimaryPageChanged', onNavigated);
  return hasReturned;
}
