import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {trimURL} from '#core/platform/StringUtilities.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {UISourceCodeMetadata} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

/** A resource with that URL that a page in any target has loaded. */
export function resourceForURL(url: string): Resource | null {
  return ResourceTreeModel.resourceForURL(url);
}

/** The metadata of the resource with that URL in the frame or in frames below it. */
export function metadataForURL(target: Target, frameId: string | null, url: string): UISourceCodeMetadata | null {
  return frameId ? resourceMetadata(target.model(ResourceTreeModel)?.frameForId(frameId)?.resourceForURL(url)) : null;
}

/** Null if neither size nor time is known. */
export function resourceMetadata(resource: Resource | null | undefined): UISourceCodeMetadata | null {
  const time = resource?.lastModified() ?? null;
  const size = resource?.contentSize() ?? null;
  return time || size !== null ? new UISourceCodeMetadata(time, size) : null;
}

/**
 * The text for a URL in lists and links: the name of its file, its path relative to the inspected page, or a shortened
 * URL.
 */
export function displayNameForURL(url: string | null | undefined): string {
  if (!url) {
    return '';
  }
  const resource = resourceForURL(url);
  if (resource) {
    return resource.displayName;
  }
  const uiSourceCode = WorkspaceImpl.instance().uiSourceCodeForURL(url);
  if (uiSourceCode) {
    return uiSourceCode.displayName();
  }
  const inspectedURL = TargetManager.instance().inspectedURL();
  if (!inspectedURL) {
    return trimURL(url, '');
  }
  const parsedURL = ParsedURL.fromString(inspectedURL);
  if (!parsedURL) {
    return url;
  }
  const {lastPathComponent, host} = parsedURL;
  const folderEnd = inspectedURL.indexOf(lastPathComponent);
  if (lastPathComponent && folderEnd !== -1 && folderEnd + lastPathComponent.length === inspectedURL.length) {
    const folder = inspectedURL.slice(0, folderEnd);
    if (url.startsWith(folder) && url.length > folder.length) {
      return url.slice(folder.length);
    }
  }
  const name = trimURL(url, host);
  return name === '/' ? `${host}/` : name;
}
