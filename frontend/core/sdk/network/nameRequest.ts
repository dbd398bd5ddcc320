import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {trimURL} from '#core/platform/StringUtilities.ts';

export interface RequestName {
  name: string;
  path: string;
}

/** What the request log shows of an address: its last part, and below it the rest without the inspected page's host. */
export function nameRequest(url: ParsedURL, inspectedURL?: string): RequestName {
  if (url.isDataURL()) {
    return {name: url.dataURLDisplayName(), path: ''};
  }
  if (url.isBlobURL() || url.isAboutBlank()) {
    return {name: url.url, path: ''};
  }
  const inspectedHost = inspectedURL && ParsedURL.fromString(inspectedURL)?.host;
  const folder = url.folderPathComponents;
  const path = trimURL(url.host + folder, inspectedHost || '');
  const query = url.queryParams && `?${url.queryParams}`;
  if (url.lastPathComponent || query) {
    return {name: url.lastPathComponent + query, path};
  }
  return folder
    ? {name: `${folder.slice(folder.lastIndexOf('/') + 1)}/`, path: path.slice(0, Math.max(0, path.lastIndexOf('/')))}
    : {name: url.host, path: ''};
}
