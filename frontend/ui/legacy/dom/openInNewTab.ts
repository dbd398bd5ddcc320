import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as Runtime from '#core/root/Runtime.ts';

/** The hosts of our own documentation, named by the build and parted by commas; they learn where a visitor comes from. */
const documentationHosts = (): string[] => (import.meta.env['VITE_DOCUMENTATION_HOSTS'] ?? '').split(',');

/** Throws for a text that is no absolute address. */
export function openInNewTab(url: string): void {
  const parsed = new URL(url);
  if (parsed.hostname && documentationHosts().includes(parsed.hostname)) {
    const {searchParams} = parsed;
    const {channel} = Runtime.hostConfig;
    if (!searchParams.has('utm_source')) {
      searchParams.append('utm_source', 'rorezuvu');
    }
    if (!searchParams.has('utm_campaign') && typeof channel === 'string') {
      searchParams.append('utm_campaign', channel);
    }
  }
  InspectorFrontendHostInstance.openInNewTab(parsed.toString());
}
