/*
 * Reads cookies and local storage of the inspected page through the main target, for scenarios to
 * compare as text.
 */
import {CookieModel} from '#core/sdk/ids.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

/** What the inspected page has stored, as "name=value". */
export const ApplicationTestRunner = {
  async cookies(): Promise<string[]> {
    // Drops path and query, as the cookies are asked for by origin.
    const origin = new URL(TestRunner.mainTarget.inspectedURL()).origin;
    const cookies = await TestRunner.mainTarget.model(CookieModel)!.getCookiesForDomain(origin, true);
    return cookies.map(cookie => `${cookie.name()}=${cookie.value()}`);
  },

  async localStorage(): Promise<string[]> {
    const storageKey = TestRunner.storageKeyManager!.mainStorageKey();
    // Storage is addressed by the main frame's storage key, and the flag below picks local over
    // session storage.
    const storageId = {storageKey, isLocalStorage: true};
    const {entries} = await TestRunner.mainTarget.domstorageAgent().invoke_getDOMStorageItems({storageId});
    return entries.map(([key, value]) => `${key}=${value}`);
  },
};
