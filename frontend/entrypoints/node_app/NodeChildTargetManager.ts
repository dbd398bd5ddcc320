import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {TargetDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ConsoleModel, RuntimeModel} from '#core/sdk/ids.ts';
import {announceEndOfProcess} from '#core/sdk/runtime/nodeProcessEnd.ts';
import {runNodeProcess} from '#core/sdk/runtime/nodeProcessStart.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {addressesOf, ownAddressesSetting, remoteLocationsOf, requestDiscoveryConfig} from './discovery.ts';
import {NodeConnection} from './NodeConnection.ts';

const UIStrings = {
  nodejsS: 'Node.js: {PH1}',
  /**
   * @example {1234} pid
   * @example {file:///shop/server.js} url
   */
  nodejsProcess: 'Node.js [{pid}]: {url}',
  NodejsTitleS: 'RorEzuvu - Node.js: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/node_app/NodeChildTargetManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In milliseconds. A watcher starts the program again only when the former process has gone. */
const MAX_DELAY = 2000;

/** Has the browser look for Node.js processes at the listed addresses, and makes a target of each that it finds. */
export class NodeChildTargetManager extends SDKModel implements TargetDispatcher {
  static readonly modelName = 'NodeChildTargetManager';

  readonly #children = new Map<string, {target: Target; connection: NodeConnection}>();
  readonly #listeners: EventDescriptor[];

  constructor(target: Target) {
    super(target);
    target.registerTargetDispatcher(this);
    void target.targetAgent().invoke_setDiscoverTargets({discover: true});

    const ownAddresses = ownAddressesSetting();
    this.#listeners = [
      ownAddresses.addChangeListener(() => this.#lookAt(ownAddresses.get())),
      InspectorFrontendHostInstance.events.addEventListener('devicesDiscoveryConfigChanged', ({data}) =>
        this.#lookAt(addressesOf(data)),
      ),
    ];
    if (ownAddresses.get().length) {
      this.#lookAt(ownAddresses.get());
    }
    requestDiscoveryConfig();
  }

  #lookAt(addresses: string[]): void {
    const locations = remoteLocationsOf(addresses);
    void this.target().targetAgent().invoke_setRemoteLocations({locations});
  }

  override dispose(): void {
    removeEventListeners(this.#listeners);
    for (const sessionId of [...this.#children.keys()]) {
      this.detachedFromTarget({sessionId});
    }
  }

  targetCreated({targetInfo: {type, attached, targetId}}: Protocol.Target.TargetCreatedEvent): void {
    if (type === 'node' && !attached) {
      void this.target().targetAgent().invoke_attachToTarget({targetId, flatten: false});
    }
  }

  attachedToTarget({sessionId, targetInfo: {targetId, url}}: Protocol.Target.AttachedToTargetEvent): void {
    const root = this.target();
    const name = i18nString(UIStrings.nodejsS, {PH1: url});
    const connection = new NodeConnection(root.targetAgent(), sessionId);
    const target = root.targetManager().createTarget(targetId, name, Type.NODE, root, null, false, connection);
    // The first target brings the root's title.
    document.title = i18nString(UIStrings.NodejsTitleS, {PH1: url});
    this.#children.set(sessionId, {target, connection});
    target.model(RuntimeModel)?.addEventListener('ExecutionContextCreated', ({data: context}) => {
      // Only the context tells which of several processes of a program this is.
      const pid = context.isDefault && /\[(\d+)\]$/.exec(context.name)?.[1];
      if (pid) {
        target.setName(i18nString(UIStrings.nodejsProcess, {pid, url}));
      }
    });
    // A process that clears its log empties the whole Console. The browser has the messages of the ended ones.
    target.model(ConsoleModel)?.addEventListener('ConsoleCleared', () => root.model(ConsoleModel)?.clearOwnMessages());
    announceEndOfProcess(target, async isFree => {
      await loadBodies(target);
      if (isFree) {
        await root.targetAgent().invoke_detachFromTarget({sessionId});
      }
    });
    void runNodeProcess(target);
  }

  detachedFromTarget({sessionId}: Protocol.Target.DetachedFromTargetEvent): void {
    this.#children.get(sessionId)?.target.dispose('target terminated');
    this.#children.delete(sessionId);
  }

  receivedMessageFromTarget({sessionId, message}: Protocol.Target.ReceivedMessageFromTargetEvent): void {
    this.#children.get(sessionId)?.connection.onMessage?.(message);
  }
}

/** Only the process itself has the bodies of its requests, until they are asked for. The last ones are the likeliest to be. */
async function loadBodies(target: Target): Promise<void> {
  const end = Date.now() + MAX_DELAY;
  for (const request of NetworkLog.instance().requests().toReversed()) {
    if (request.networkManager?.target() === target && !request.isRunning && Date.now() < end) {
      await request.requestContentData();
    }
  }
}
