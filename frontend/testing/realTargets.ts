// Real pages and Node processes with the real models attached, for tests in Node and in the browser alike. As with
// `createTarget`, the test makes its settings and registers its models first. What a test starts ends with it.
import {afterAll, afterEach, vi} from 'vitest';
import {Connection} from '#core/protocol_client/Connection.ts';
import {DebuggerModel, ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import {runNodeProcess} from '#core/sdk/runtime/nodeProcessStart.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {WebSocketConnection} from '#core/sdk/target/Connections.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {Handle, Launcher} from './real/Launcher.ts';
import type {NodeOptions, RealNode, RealPage, SiteOptions} from './real/launch.mjs';
import type {Site} from './real/siteServer.mjs';
import './targets.ts';

type Launch = <Method extends keyof Launcher>(
  method: Method,
  ...args: Parameters<Launcher[Method]>
) => ReturnType<Launcher[Method]>;

// Imported by a variable, since each of these loads in only one of the two places.
const load = (name: string) => import(/* @vite-ignore */ name);

async function launchHere(): Promise<Launch> {
  const {WebSocket} = await load('ws');
  // Each message has a turn of its own, as in a page.
  class PageLikeSocket extends WebSocket {
    constructor(address: string) {
      super(address, {allowSynchronousEvents: false, maxPayload: 0});
    }
  }
  Object.assign(globalThis, {WebSocket: PageLikeSocket, window: globalThis.window ?? new EventTarget()});
  const launcher = new (await load('./real/Launcher.ts')).Launcher();
  return (method, ...args) => launcher[method](...args);
}

async function launchInRunner(): Promise<Launch> {
  const {commands} = await import('./real/browserCommands.ts');
  return (method, ...args) => Reflect.get(commands, 'launcher')(location.origin, method, args);
}

const launch = await (globalThis.document ? launchInRunner() : launchHere());

const connections: Connection[] = [];
const started: Array<{stop(): Promise<void>}> = [];

afterEach(async () => {
  await Promise.all(connections.splice(0).map(connection => connection.disconnect()));
  await Promise.all(started.splice(0).map(target => target.stop()));
});
afterAll(() => launch('stop'), 60_000);

function withMethods<T extends RealPage | RealNode>(handle: Handle<T>, methods: Array<keyof T & string>): T {
  const calls = methods.map(name => [name, (...args: unknown[]) => launch('call', handle.id, name, ...args)]);
  const real: T = {...handle, ...Object.fromEntries(calls)};
  started.push(real);
  return real;
}

/** A loaded page with nothing attached yet. Its `send` and `evaluate` go over a connection of their own. */
export async function openSite(site: Site, options: SiteOptions = {}): Promise<RealPage> {
  const handle = await launch('openSite', site, options);
  return withMethods<RealPage>(handle, ['send', 'evaluate', 'setFile', 'addressOf', 'stop']);
}

/** A Node process with nothing attached yet. */
export async function startNode(
  program: string | Record<string, string>,
  options: NodeOptions = {},
): Promise<RealNode> {
  return withMethods<RealNode>(await launch('startNode', program, options), ['send', 'evaluate', 'stop']);
}

/** The main target on a debugging address. */
export function attach(address: string, type: Type, id = 'main'): Target {
  const connection = new WebSocketConnection(address, null);
  connections.push(connection);
  Connection.setFactory(() => connection);
  return TargetManager.instance().createTarget(id, 'Main', type, null);
}

/** Completes when the models know the page's frames and its context. Frames and workers become child targets. */
export async function attachToPage(site: Site, options?: SiteOptions): Promise<{target: Target; page: RealPage}> {
  const page = await openSite(site, options);
  ChildTargetManager.install();
  const target = attach(page.address, Type.FRAME);
  await vi.waitUntil(
    () => target.model(ResourceTreeModel)?.mainFrame && target.model(RuntimeModel)?.executionContexts().length,
  );
  // Once the browser has answered this, new frames and workers wait for the inspector before they do anything.
  await target.model(ChildTargetManager)!.resumeModel();
  return {target, page};
}

/** Completes when the program is paused before its first statement or, if it doesn't wait, when its context is known. */
export async function attachToNode(
  program: string | Record<string, string>,
  options?: NodeOptions,
): Promise<{target: Target; node: RealNode}> {
  const node = await startNode(program, options);
  const target = attach(node.address, Type.NODE);
  await runNodeProcess(target);
  await vi.waitUntil(() =>
    options?.waits === false
      ? target.model(RuntimeModel)?.executionContexts().length
      : target.model(DebuggerModel)?.isPaused(),
  );
  return {target, node};
}

/** The first target of a type below another, once it is attached. */
export function childTarget(parent: Target, type: Type): Promise<Target> {
  const isWanted = (target: Target) => target.parentTarget() === parent && target.type() === type;
  return vi.waitUntil(() => TargetManager.instance().targets().find(isWanted));
}
