/*
 * Clears the chosen kinds of data for one site, either for the storage page or for the two
 * clearing actions. One command to the target covers the storage key; further steps follow for
 * session storage, cookies and the models that hold databases and caches. The steps run one after
 * another and collect their errors, so a refusal of one doesn't keep the next from running. The
 * action handler looks up the site of the primary page itself and clears all the listed types.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CookieModel} from '#core/sdk/network/CookieModel.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ServiceWorkerCacheModel} from '#core/sdk/storage/ServiceWorkerCacheModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {IndexedDBModel} from '#panels/application/indexed_db/IndexedDBModel.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import {registerApplicationModels} from '#panels/application/registerApplicationModels.ts';
import type {ActionDelegate as Delegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {DOMStorageModel} from './DOMStorageModel.ts';

export type StorageType = Protocol.Storage.StorageType;

export const AllStorageTypes: readonly StorageType[] = [
  'cache_storage',
  'cookies',
  'indexeddb',
  'local_storage',
  'service_workers',
  'websql',
];

export interface SiteData {
  storageKey: string;
  /**
   * Used for cookies only; without it, the separate cookie steps are skipped.
   */
  securityOrigin: string | null;
  storageTypes: readonly StorageType[];
  includeThirdPartyCookies: boolean;
}

/** Tells whether the browser has cleared everything; a refusal is reported. */
export async function clearSiteData(
  target: Target,
  {storageKey, securityOrigin, storageTypes, includeThirdPartyCookies}: SiteData,
): Promise<boolean> {
  const agent = target.storageAgent();
  // The type `all` stands for each specific type, so it triggers the additional steps too.
  const includes = (type: StorageType) => storageTypes.includes(type) || storageTypes.includes('all');
  // Holds undefined for a step that succeeded, which `find(Boolean)` skips at the end.
  const errors = [
    (await agent.invoke_clearDataForStorageKey({storageKey, storageTypes: storageTypes.join(',')})).getError(),
  ];
  if (includes('local_storage')) {
    // The command above doesn't clear the session storage.
    const model = target.model(DOMStorageModel);
    model?.enable();
    errors.push(await model?.clearForStorageKey(storageKey));
  }
  if (includes('indexeddb')) {
    // Goes through the models of all targets, not just the given one.
    for (const model of TargetManager.instance().models(IndexedDBModel)) {
      model.clearForStorageKey(storageKey);
    }
  }
  if (includes('cookies') && securityOrigin) {
    errors.push((await agent.invoke_clearDataForOrigin({origin: securityOrigin, storageTypes: 'cookies'})).getError());
    // Passing no origin widens the clearing beyond this site, which is how third-party cookies are
    // included.
    await target.model(CookieModel)?.clear(undefined, includeThirdPartyCookies ? undefined : securityOrigin);
  }
  if (includes('cache_storage')) {
    target.model(ServiceWorkerCacheModel)?.clearForStorageKey(storageKey);
  }
  // Only the first error is passed on, even if several steps were refused.
  return succeeded(errors.find(Boolean));
}

export class ActionDelegate implements Delegate {
  /**
   * True means that the action was accepted, not that the data is gone: the clearing goes on after
   * the return. An unknown action or a missing page gives false.
   */
  handleAction(_context: Context, actionId: string): boolean {
    const target = TargetManager.instance().primaryPageTarget();
    const resourceTree = target?.model(ResourceTreeModel);
    const includeThirdPartyCookies = actionId === 'resources.clear-incl-third-party-cookies';
    if (!target || !resourceTree || (actionId !== 'resources.clear' && !includeThirdPartyCookies)) {
      return false;
    }
    // The action also works before the panel has been opened.
    registerApplicationModels();
    const securityOrigin = resourceTree.getMainSecurityOrigin();
    void resourceTree.getMainStorageKey().then(async storageKey => {
      // Without a storage key there is nothing to address, so the action ends silently.
      if (storageKey) {
        await clearSiteData(target, {
          storageKey,
          securityOrigin,
          storageTypes: AllStorageTypes,
          includeThirdPartyCookies,
        });
      }
    });
    return true;
  }
}
