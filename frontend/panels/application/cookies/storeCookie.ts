import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Cookie} from '#core/sdk/network/Cookie.ts';
import type {CookieModel} from '#core/sdk/network/CookieModel.ts';
import {succeeded} from '#panels/application/outcomes.ts';

const UIStrings = {
  expired: 'The cookie stays as it is. The browser would delete it at once, because the expiry date has passed.',
  sameSiteNone: 'SameSite=None requires the attribute Secure.',
  securePrefix: 'A name with the prefix “__Secure-” requires the attribute Secure.',
  hostPrefix:
    'A name with the prefix “__Host-” requires the attribute Secure, the path “/” and a domain without a leading dot.',
  partition: 'A cookie with a partition key requires the attribute Secure.',
  tooLong: 'The name and the value have more than 4096 bytes together.',
  character: 'The name or the value contains a character that is not allowed, or a blank at its start or end.',
  invalid: 'The cookie is not valid.',
  notStored: 'The cookie was not stored.',
  taken: 'Nothing was changed, because there already is a cookie “{PH1}” with this domain and path.',
  sameCookie: 'The cookie “{PH1}” stays as it is, because the new text means the same to the browser.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/cookies/storeCookie', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_SIZE = 4096;

/**
 * Stores a cookie in place of another one, if given. Changing the name, domain, path or partition makes a new cookie;
 * the old one is deleted once the new one is known to be stored. No third cookie is replaced, since its value would be
 * lost. Returns whether the browser took the cookie. If not, the Console says why. If so, the cookie now has the key under
 * which the browser stores it.
 */
export async function storeCookie(model: CookieModel, cookie: Cookie, oldCookie: Cookie | null): Promise<boolean> {
  const expires = cookie.expiresDate(new Date());
  if (expires && expires.getTime() <= Date.now()) {
    Console.instance().error(i18nString(UIStrings.expired));
    return false;
  }
  const cookiesBefore = await model.getAllCookies();
  const replaced = cookiesBefore?.find(each => placeOf(each) === placeOf(cookie));
  if (replaced && replaced.key() !== oldCookie?.key()) {
    Console.instance().error(i18nString(UIStrings.taken, {PH1: cookie.name()}));
    return false;
  }
  const keysBefore = cookiesBefore?.map(each => each.key());
  if (!(await model.saveCookie(cookie))) {
    return succeeded(i18nString(reasonOfRefusal(cookie)));
  }
  const cookies = (await model.getAllCookies()) ?? [];
  const stored = cookies.filter(each => each.name() === cookie.name() && each.value() === cookie.value());
  if (!stored.length) {
    return succeeded(i18nString(UIStrings.notStored));
  }
  if (oldCookie && oldCookie.key() !== cookie.key()) {
    // The browser stores its own form of a domain or a site. So only a key that is new, or exactly the wanted one,
    // proves that it took the cookie for another one.
    const isAnother = (key: string) =>
      key !== oldCookie.key() && (key === cookie.key() || keysBefore?.includes(key) === false);
    const other = stored.find(each => isAnother(each.key()));
    if (other) {
      await model.deleteCookie(oldCookie);
    } else {
      Console.instance().warn(i18nString(UIStrings.sameCookie, {PH1: cookie.name()}));
    }
    takeKey(cookie, other ?? oldCookie);
  }
  return true;
}

function takeKey(cookie: Cookie, stored: Cookie): void {
  cookie.addAttribute('domain', stored.domain());
  cookie.addAttribute('path', stored.path());
  if (stored.partitionKey()) {
    cookie.setPartitionKey(stored.topLevelSite(), stored.hasCrossSiteAncestor());
  }
}

/** Equal for two cookies of which the browser stores only one, also if the user has typed a text in another way. */
function placeOf(cookie: Cookie): string {
  const site = cookie.topLevelSite().toLowerCase().replace(/\/$/, '');
  return JSON.stringify([
    cookie.name(),
    cookie.domain()?.toLowerCase(),
    cookie.path(),
    site,
    cookie.hasCrossSiteAncestor(),
  ]);
}

/** The browser only says that it refuses. */
function reasonOfRefusal(cookie: Cookie): string {
  const name = cookie.name().toLowerCase();
  const text = `${cookie.name()}${cookie.value()}`;
  if (!cookie.secure()) {
    if (cookie.sameSite() === 'None') {
      return UIStrings.sameSiteNone;
    }
    if (name.startsWith('__secure-')) {
      return UIStrings.securePrefix;
    }
    if (cookie.partitioned()) {
      return UIStrings.partition;
    }
  }
  if (name.startsWith('__host-')) {
    return UIStrings.hostPrefix;
  }
  if (new TextEncoder().encode(text).length > MAX_SIZE) {
    return UIStrings.tooLong;
  }
  const isAllowed = !/[\x00-\x1f\x7f;]/.test(text) && !cookie.name().includes('=');
  const isTrimmed = cookie.name() === cookie.name().trim() && cookie.value() === cookie.value().trim();
  return isAllowed && isTrimmed ? UIStrings.invalid : UIStrings.character;
}
