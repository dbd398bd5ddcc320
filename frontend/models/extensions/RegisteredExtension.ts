import {isExtensionScheme} from '#core/common/resources/extensionAddress.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {HostsPolicy} from './HostsPolicy.ts';

const INSPECTABLE_SCHEMES: ReadonlySet<string> = new Set(['http', 'https', 'file', 'data', 'about']);

/** The URL of the page that created a blob. */
function pageOf(url: string): string {
  const parsed = URL.parse(url);
  return parsed?.protocol === 'blob:' ? parsed.origin : url;
}

/** Whether extensions may access the URL at all. They can't access the inspector and the browser's own pages. */
export function canInspectURL(url: string): boolean {
  const scheme = URL.parse(pageOf(url))?.protocol.slice(0, -1) ?? '';
  return INSPECTABLE_SCHEMES.has(scheme) || isExtensionScheme(scheme);
}

function tellsOwner(address: string): boolean {
  const url = URL.parse(pageOf(address));
  return Boolean(url?.host) || url?.protocol === 'file:';
}

/** An extension's permissions, which apply to all pages of its origin. */
export class RegisteredExtension {
  readonly name: string;
  readonly hostsPolicy: HostsPolicy;
  readonly allowFileAccess: boolean;

  constructor(name: string, hostsPolicy: HostsPolicy, allowFileAccess: boolean) {
    this.name = name;
    this.hostsPolicy = hostsPolicy;
    this.allowFileAccess = allowFileAccess;
  }

  /** An empty URL stands for the inspected page. */
  isAllowedOnTarget(url: string): boolean {
    const inspectedURL = pageOf(url || TargetManager.instance().inspectedURL());
    return (
      canInspectURL(inspectedURL) &&
      this.hostsPolicy.isAllowedOnURL(inspectedURL) &&
      (this.allowFileAccess || URL.parse(inspectedURL)?.protocol !== 'file:')
    );
  }

  /**
   * For something of the page that has all these addresses. Some, such as "about:srcdoc", "data:" and opaque origins,
   * don't tell whose it is. With no other address, access is refused if any host is blocked.
   */
  isAllowedOnAddresses(addresses: readonly string[]): boolean {
    const telling = addresses.filter(tellsOwner);
    return telling.length
      ? telling.every(address => this.isAllowedOnTarget(address))
      : this.hostsPolicy.isAllowedOnURL() && addresses.some(address => this.isAllowedOnTarget(address));
  }
}
