/*
 * Answers extensions' questions about network requests and page resources, and changes files in
 * the workspace. The two list commands filter by permission themselves, piece by piece. The others
 * first find what they touch, so that pageCommand can refuse before anything is read or changed.
 * Content is read through contentOf, whether it belongs to a request, a file or a resource. URLs
 * are looked up anew in each command, so nothing is kept here between commands.
 */
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {ExtensionStatus} from '#models/extensions/ExtensionStatus.ts';
import type {ResourceContent, ResourceRecord} from '#models/extensions/protocol.ts';
import {Log} from '#models/har/Log.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ExtensionServer} from '../ExtensionServer.ts';
import {type Handlers, listCommand, pageCommand} from './CommandHandler.ts';

type Names =
  | 'getHAR'
  | 'getPageResources'
  | 'getRequestContent'
  | 'getResourceContent'
  | 'setResourceContent'
  | 'attachSourceMapToResource'
  | 'setFunctionRangesForScript';

export function makeResource(provider: ContentProvider): ResourceRecord {
  return {url: provider.contentURL(), type: provider.contentType().name()};
}

async function contentOf(provider: ContentProvider): Promise<ResourceContent> {
  const data = await provider.requestContentData();
  // Content that can't be loaded is answered as null content and not as an error status, so the
  // extension has to check for null.
  if ('error' in data) {
    return {encoding: '', content: null};
  }
  // Content that isn't text goes out as base64, and the encoding tells the extension to decode it.
  return data.isTextContent ? {encoding: '', content: data.text} : {encoding: 'base64', content: data.base64};
}

/** What extensions read of the page's requests and resources, and change in its files. */
export function resourceCommands(server: ExtensionServer): Handlers<Names> {
  return {
    getHAR: listCommand(async (_command, mayAccess) => {
      // The filter comes before the log is built, so that requests the extension may not access
      // never get into it.
      const requests = NetworkLog.instance()
        .requests()
        .filter(request => mayAccess(request.url()));
      const log = await Log.build(requests, {sanitize: false});
      // Entries and requests are matched by position, so this relies on the log having one entry
      // for each request, in the same order. The added id is what getRequestContent takes to find
      // the request again.
      const entries = log.entries.map((entry, index) => ({...entry, _requestId: server.requestId(requests[index])}));
      return {...log, entries};
    }),

    getPageResources: listCommand((_command, mayAccess) => {
      const workspace = WorkspaceImpl.instance();
      const providers: ContentProvider[] = [
        ...workspace.uiSourceCodesForProjectType('network'),
        ...workspace.uiSourceCodesForProjectType('contentscripts'),
      ];
      for (const frame of ResourceTreeModel.frames()) {
        // A frame that the extension may not access contributes nothing, even if some of its
        // resources have URLs that would be allowed. The URLs of the remaining ones are still
        // checked below.
        if (mayAccess(frame)) {
          providers.push(...frame.resourcesMap.values());
        }
      }
      const resources = new Map<string, ResourceRecord>();
      for (const provider of providers) {
        const url = provider.contentURL();
        // The first provider of a URL wins. Workspace files come first in the list, so a frame's
        // resource only counts if no file has already supplied its URL.
        if (!resources.has(url) && mayAccess(url)) {
          resources.set(url, makeResource(provider));
        }
      }
      return [...resources.values()];
    }),

    getRequestContent: pageCommand(
      ({id}) => {
        const request = server.requestById(id);
        return request ? {touches: request.contentURL(), request} : ExtensionStatus.E_NOTFOUND(String(id));
      },
      (_command, {request}) => contentOf(request),
    ),

    getResourceContent: pageCommand(
      ({url}) => {
        const provider = WorkspaceImpl.instance().uiSourceCodeForURL(url) ?? ResourceTreeModel.resourceForURL(url);
        // The permission is asked for the URL of what was found, not for the one in the command,
        // so it fits the content that will be read.
        return provider ? {touches: provider.contentURL(), provider} : ExtensionStatus.E_NOTFOUND(url);
      },
      (_command, {provider}) => contentOf(provider),
    ),

    setResourceContent: pageCommand(
      ({url}) => ({touches: url}),
      async ({url, content, commit}) => {
        const file = WorkspaceImpl.instance().uiSourceCodeForURL(url);
        // A missing file ends up here too. The second lookup then tells a resource that exists but
        // can't be edited from a URL that nobody knows.
        if (!file?.contentType().isDocumentOrScriptOrStyleSheet()) {
          return ResourceTreeModel.resourceForURL(url)
            ? ExtensionStatus.E_NOTSUPPORTED('Resource is not editable')
            : ExtensionStatus.E_NOTFOUND(url);
        }
        // A file that wasn't loaded couldn't tell later that it is back at its first content.
        await file.requestContentData();
        file.setWorkingCopy(content);
        // Without a commit, the new content stays a working copy of the file.
        if (commit) {
          file.commitWorkingCopy();
        }
        return ExtensionStatus.OK();
      },
    ),

    attachSourceMapToResource: pageCommand(
      ({contentUrl, sourceMapURL}) =>
        sourceMapURL ? {touches: contentUrl} : ExtensionStatus.E_FAILED('Expected a source map URL but got null'),
      ({contentUrl, sourceMapURL}) => {
        const file = WorkspaceImpl.instance().uiSourceCodeForURL(contentUrl);
        if (!file) {
          return ExtensionStatus.E_NOTFOUND(contentUrl);
        }
        const binding = DebuggerWorkspaceBinding.instance();
        // A file can stand for several scripts, and each one gets the source map through its own
        // debugger model. If there are none, nothing is attached and the answer is still OK.
        for (const script of binding.scriptsForUISourceCode(file)) {
          binding.scriptFile(file, script.debuggerModel)?.addSourceMapURL(sourceMapURL);
        }
        return ExtensionStatus.OK();
      },
    ),

    setFunctionRangesForScript: pageCommand(
      ({scriptUrl, ranges}) =>
        scriptUrl && ranges?.length
          ? {touches: scriptUrl}
          : ExtensionStatus.E_BADARG('command', 'expected valid scriptUrl and non-empty NamedFunctionRanges'),
      ({scriptUrl, ranges}) => {
        const file = WorkspaceImpl.instance().uiSourceCodeForURL(scriptUrl);
        if (!file) {
          return ExtensionStatus.E_NOTFOUND(scriptUrl);
        }
        // Both conditions have to hold: a script that the page loaded directly is refused, and so
        // is a style sheet that came from a source map.
        if (!file.contentType().isScript() || !file.contentType().isFromSourceMap()) {
          return ExtensionStatus.E_BADARG('command', `expected a source map script resource for url: ${scriptUrl}`);
        }
        DebuggerWorkspaceBinding.instance().setFunctionRanges(file, ranges);
        return ExtensionStatus.OK();
      },
    ),
  };
}
