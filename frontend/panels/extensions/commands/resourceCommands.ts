import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {ExtensionStatus, type StatusRecord} from '#models/extensions/ExtensionStatus.ts';
import type {ResourceContent, ResourceRecord} from '#models/extensions/protocol.ts';
import {Log} from '#models/har/Log.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ExtensionServer, Handlers} from '../ExtensionServer.ts';

export function makeResource(provider: ContentProvider): ResourceRecord {
  return {url: provider.contentURL(), type: provider.contentType().name()};
}

/** What extensions read of the page's requests and resources, and change in its files. */
export function resourceCommands(server: ExtensionServer): Handlers {
  const permissionDenied = () => ExtensionStatus.E_FAILED('Permission denied');
  const isAllowed = (url: string, port: MessagePort) => Boolean(url) && server.extensionAllowedOnURL(url, port);

  async function contentOf(provider: ContentProvider, port: MessagePort): Promise<ResourceContent | StatusRecord> {
    if (!isAllowed(provider.contentURL(), port)) {
      return permissionDenied();
    }
    const data = await provider.requestContentData();
    if ('error' in data) {
      return {encoding: '', content: null};
    }
    return data.isTextContent ? {encoding: '', content: data.text} : {encoding: 'base64', content: data.base64};
  }

  return {
    async getHAR(_command, port) {
      const requests = NetworkLog.instance()
        .requests()
        .filter(request => isAllowed(request.url(), port));
      const log = await Log.build(requests, {sanitize: false});
      const entries = log.entries.map((entry, index) => ({...entry, _requestId: server.requestId(requests[index])}));
      return {...log, entries};
    },

    getPageResources(_command, port) {
      const workspace = WorkspaceImpl.instance();
      const providers: ContentProvider[] = [
        ...workspace.uiSourceCodesForProjectType('network'),
        ...workspace.uiSourceCodesForProjectType('contentscripts'),
      ];
      for (const model of TargetManager.instance().models(ResourceTreeModel)) {
        if (server.extensionAllowedOnTarget(model.target(), port)) {
          model.forAllResources(resource => {
            providers.push(resource);
            return false;
          });
        }
      }
      const resources = new Map<string, ResourceRecord>();
      for (const provider of providers) {
        const url = provider.contentURL();
        if (!resources.has(url) && isAllowed(url, port)) {
          resources.set(url, makeResource(provider));
        }
      }
      return [...resources.values()];
    },

    getRequestContent({id}, port) {
      const request = server.requestById(id);
      return request ? contentOf(request, port) : ExtensionStatus.E_NOTFOUND(String(id));
    },

    getResourceContent({url}, port) {
      const provider = WorkspaceImpl.instance().uiSourceCodeForURL(url) ?? ResourceTreeModel.resourceForURL(url);
      return provider ? contentOf(provider, port) : ExtensionStatus.E_NOTFOUND(url);
    },

    async setResourceContent({url, content, commit}, port) {
      if (!isAllowed(url, port)) {
        return permissionDenied();
      }
      const file = WorkspaceImpl.instance().uiSourceCodeForURL(url);
      if (!file?.contentType().isDocumentOrScriptOrStyleSheet()) {
        return ResourceTreeModel.resourceForURL(url)
          ? ExtensionStatus.E_NOTSUPPORTED('Resource is not editable')
          : ExtensionStatus.E_NOTFOUND(url);
      }
      file.setWorkingCopy(content);
      if (commit) {
        file.commitWorkingCopy();
      }
      return ExtensionStatus.OK();
    },

    attachSourceMapToResource({contentUrl, sourceMapURL}, port) {
      if (!sourceMapURL) {
        return ExtensionStatus.E_FAILED('Expected a source map URL but got null');
      }
      if (!isAllowed(contentUrl, port)) {
        return permissionDenied();
      }
      const file = WorkspaceImpl.instance().uiSourceCodeForURL(contentUrl);
      if (!file) {
        return ExtensionStatus.E_NOTFOUND(contentUrl);
      }
      const binding = DebuggerWorkspaceBinding.instance();
      for (const script of binding.scriptsForUISourceCode(file)) {
        binding.scriptFile(file, script.debuggerModel)?.addSourceMapURL(sourceMapURL);
      }
      return ExtensionStatus.OK();
    },

    setFunctionRangesForScript({scriptUrl, ranges}, port) {
      if (!scriptUrl || !ranges?.length) {
        return ExtensionStatus.E_BADARG('command', 'expected valid scriptUrl and non-empty NamedFunctionRanges');
      }
      if (!isAllowed(scriptUrl, port)) {
        return permissionDenied();
      }
      const file = WorkspaceImpl.instance().uiSourceCodeForURL(scriptUrl);
      if (!file) {
        return ExtensionStatus.E_NOTFOUND(scriptUrl);
      }
      if (!file.contentType().isScript() || !file.contentType().isFromSourceMap()) {
        return ExtensionStatus.E_BADARG('command', `expected a source map script resource for url: ${scriptUrl}`);
      }
      DebuggerWorkspaceBinding.instance().setFunctionRanges(file, ranges);
      return ExtensionStatus.OK();
    },
  };
}
