/*
 * Runs code in the inspected page, reloads it, and sets extra headers for its requests. Evaluation
 * goes through the server, while the other two commands find the page with findPage, so that
 * pageCommand can ask for the permission first. The headers of all extensions are kept here
 * between commands, since each change hands over the combined set.
 */
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ExtensionStatus} from '#models/extensions/ExtensionStatus.ts';
import type {ExtensionServer} from '../ExtensionServer.ts';
import {type Handlers, inspectorCommand, pageCommand} from './CommandHandler.ts';

type Names = 'evaluateOnInspectedPage' | 'Reload' | 'addRequestHeaders';

/** Without a page, the settings for the next one are made. */
function findPage() {
  const target = TargetManager.instance().primaryPageTarget();
  // Without a target this is null, and pageCommand then runs the command without asking.
  return {touches: target && (target.model(ResourceTreeModel)?.mainFrame ?? target.inspectedURL()), target};
}

/** What extensions do to the inspected page as a whole. */
export function pageCommands(server: ExtensionServer): Handlers<Names> {
  /** By extension, in the order of their first headers. If two set the same header, the later extension wins. */
  const extraHeaders = new Map<string, Map<string, unknown>>();

  return {
    // The server asks for the permission in each evaluation.
    evaluateOnInspectedPage: inspectorCommand(async ({expression, evaluateOptions}, port) => {
      const extensionOrigin = server.getExtensionOrigin(port);
      const options = evaluateOptions;
      const outcome = await server.evaluate({expression, returnByValue: true, options, extensionOrigin});
      if ('refusal' in outcome) {
        return outcome.refusal;
      }
      if ('error' in outcome) {
        return ExtensionStatus.E_PROTOCOLERROR(outcome.error);
      }
      const {object, wasThrown} = outcome;
      // An exception in the page still counts as an answer, with its description as the value, and
      // not as an error status.
      return wasThrown ? {isException: true, value: object.description} : {value: object.value};
    }),

    Reload: pageCommand(findPage, ({options = {}}, {target}) => {
      const {userAgent, injectedScript, ignoreCache} = options;
      // This has to come before the reload, so that the page is requested with the new user agent.
      MultitargetNetworkManager.instance().setUserAgentOverride(typeof userAgent === 'string' ? userAgent : '', null);
      // The function around the script keeps its declarations out of the page's global scope.
      target
        ?.model(ResourceTreeModel)
        ?.reloadPage(ignoreCache === true, injectedScript && `(function(){${injectedScript}})()`);
      return ExtensionStatus.OK();
    }),

    addRequestHeaders: pageCommand(findPage, ({extensionId, headers}) => {
      if (typeof extensionId !== 'string') {
        return ExtensionStatus.E_BADARGTYPE('extensionId', typeof extensionId, 'string');
      }
      // Headers add up over several commands: {A: '1'} and then {B: '2'} leave both set.
      const own = extraHeaders.get(extensionId) ?? new Map<string, unknown>();
      extraHeaders.set(extensionId, own);
      for (const [name, value] of Object.entries(headers)) {
        own.set(name, value);
      }
      const isHeader = (header: [string, unknown]): header is [string, string] =>
        typeof header[1] === 'string' && header[0] !== '__proto__';
      // Values that aren't text are stored but left out here, so {A: '1'} followed by {A: null}
      // takes A out of the set.
      const all = [...extraHeaders.values()].flatMap(ofExtension => [...ofExtension].filter(isHeader));
      MultitargetNetworkManager.instance().setExtraHTTPHeaders(Object.fromEntries(all));
      return undefined;
    }),
  };
}
