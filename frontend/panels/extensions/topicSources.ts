/*
 * Gives each topic a function that starts listening to a model, the workspace or the bridge, and
 * that returns the function to stop again. Nothing is listened to until such a function is called.
 * Topics that concern a URL are sent with it through the server, the others go straight to the
 * subscriptions.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {removeEventListeners} from '#core/common/events/EventTarget.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {NetworkManager} from '#core/sdk/ids.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Entry} from '#models/har/Entry.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {makeResource} from './commands/resourceCommands.ts';
import type {ExtensionServer} from './ExtensionServer.ts';
import {ExtensionBridge} from './forward/ExtensionBridge.ts';

/** What extensions can subscribe to, and where it comes from. */
export function addTopicSources(server: ExtensionServer): void {
  const {subscriptions} = server;
  const workspace = WorkspaceImpl.instance();
  const bridge = ExtensionBridge.instance();

  subscriptions.addSource('resource-added', () => {
    const listener = workspace.addEventListener('UISourceCodeAdded', ({data: file}) =>
      server.notifyAboutURL('resource-added', file.contentURL(), [makeResource(file)]),
    );
    return () => removeEventListeners([listener]);
  });

  subscriptions.addSource('network-request-finished', () => {
    // The end of a chain with one link for each finished request. If the entry of a first request
    // takes longer than that of a second, the second waits here until the first has been
    // announced.
    let previous = Promise.resolve();
    const listener = ({data: request}: EventTargetEvent<NetworkRequest>) => {
      // Building starts at once for each request, so entries are made side by side and only the
      // announcements stand in line.
      const entry = Entry.build(request, {sanitize: false});
      // Entries with a request body take longer. Still, notify in the order in which the requests finished.
      previous = Promise.allSettled([entry, previous]).then(async () => {
        // allSettled only waits and never rejects. Awaiting the entry again takes out its value,
        // or fails here, so that a request without an entry is not announced and the next link
        // still runs.
        const fields = {...(await entry), _requestId: server.requestId(request)};
        server.notifyAboutURL('network-request-finished', request.url(), [fields]);
      });
    };
    TargetManager.instance().addModelListener(NetworkManager, 'RequestFinished', listener);
    return () => TargetManager.instance().removeModelListener(NetworkManager, 'RequestFinished', listener);
  });

  subscriptions.addSource('panel-objectSelected-elements', () => {
    // Held in a constant because the removal has to name the same function that was added.
    // Subscribers learn only that the selection changed, not which node it is.
    const listener = () => subscriptions.notify('panel-objectSelected-elements', []);
    Context.instance().addFlavorChangeListener(DOMNode, listener);
    return () => Context.instance().removeFlavorChangeListener(DOMNode, listener);
  });

  subscriptions.addSource('panel-objectSelected-sources', () => {
    const listener = bridge.addEventListener('SourceSelectionChanged', ({data: {url, range}}) =>
      server.notifyAboutURL('panel-objectSelected-sources', url, [url, range]),
    );
    return () => removeEventListeners([listener]);
  });

  subscriptions.addSource('resource-content-committed', () => {
    const listener = workspace.addEventListener('WorkingCopyCommittedByUser', ({data: {uiSourceCode, content}}) =>
      server.notifyAboutURL('resource-content-committed', uiSourceCode.contentURL(), [
        makeResource(uiSourceCode),
        content,
      ]),
    );
    // The workspace is told true or false, not how many are listening. This source therefore has
    // to be started only once before it is stopped.
    workspace.setHasResourceContentTrackingExtensions(true);
    return () => {
      workspace.setHasResourceContentTrackingExtensions(false);
      removeEventListeners([listener]);
    };
  });

  // The const assertion keeps the names as literal types, so that each event is still known as one
  // of the bridge's.
  for (const [topic, event] of [
    ['profiling-started', 'ProfilingStarted'],
    ['profiling-stopped', 'ProfilingStopped'],
  ] as const) {
    subscriptions.addSource(topic, () => {
      const listener = bridge.addEventListener(event, () => subscriptions.notify(topic, []));
      return () => removeEventListeners([listener]);
    });
  }
}
