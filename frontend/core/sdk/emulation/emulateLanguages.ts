import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {SharedEmulations} from './SharedEmulations.ts';

const WORLD_NAME = 'RorEzuvu languages';

/** All pages and workers report this locale as their only language, in scripts and to servers. Empty for their own. */
export async function emulateLanguages(locale: string): Promise<void> {
  const networkManager = MultitargetNetworkManager.instance();
  if (!locale && !networkManager.acceptLanguage) {
    return;
  }
  networkManager.setAcceptLanguage(locale);
  if (!locale) {
    // Documents would keep the last list that they were given. So they are given the browser's own.
    await SharedEmulations.instance().followed();
    const languages = await readOwnLanguages();
    if (!networkManager.acceptLanguage) {
      networkManager.setAcceptLanguage(languages);
    }
  }
}

/** In a world of our own, because the page's one returns what it has returned before. */
async function readOwnLanguages(): Promise<string> {
  const target = TargetManager.instance().primaryPageTarget();
  const frameId = target?.model(ResourceTreeModel)?.mainFrame?.id;
  if (!target || !frameId) {
    return '';
  }
  const world = await target.pageAgent().invoke_createIsolatedWorld({frameId, worldName: WORLD_NAME});
  const {result} = await target.runtimeAgent().invoke_evaluate({
    expression: 'navigator.languages.join()',
    contextId: world.executionContextId,
    silent: true,
    disableBreaks: true,
  });
  return typeof result?.value === 'string' ? result.value : '';
}
