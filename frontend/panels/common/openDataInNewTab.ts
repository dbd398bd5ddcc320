import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';

/** Long enough for the slowest tab to load it. */
const LIFETIME = 60_000;

/** Shows data in a tab of its own. Browsers refuse to open "data:" addresses there, so the data gets an address. */
export function openDataInNewTab(data: BlobPart, type: string): void {
  const address = URL.createObjectURL(new Blob([data], {type}));
  InspectorFrontendHostInstance.openInNewTab(address);
  setTimeout(() => URL.revokeObjectURL(address), LIFETIME);
}
