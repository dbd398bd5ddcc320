import {ExperimentsSupport} from './ExperimentsSupport.ts';
import type {HostConfig} from './HostConfig.ts';

/** Where a remote frontend's files would come from. No page of this system names a remote base. */
const REMOTE_FRONTEND_ORIGIN = 'https://frontend.invalid';

// Read once, so later changes of the address have no effect.
const queryParams = new URLSearchParams(getPageAddress()?.search);

export const experiments = new ExperimentsSupport();

/** The start-up copies the host's configuration into this object, key by key. */
export const hostConfig: HostConfig = Object.create(null);

export const RNExperimentName = Object.freeze({
  REACT_NATIVE_SPECIFIC_UI: 'react-native-specific-ui',
  JS_HEAP_PROFILER_ENABLE: 'js-heap-profiler-enable',
  ENABLE_TIMELINE_FRAMES: 'enable-timeline-frames',
} as const);
export type RNExperimentName = (typeof RNExperimentName)[keyof typeof RNExperimentName];

export const ConditionName = Object.freeze({
  NOT_SOURCES_HIDE_ADD_FOLDER: '!sources.hide_add_folder',
  REACT_NATIVE_UNSTABLE_NETWORK_PANEL: 'unstable_enableNetworkPanel',
} as const);
export type ConditionName = (typeof ConditionName)[keyof typeof ConditionName];

export type Condition = (config?: HostConfig) => boolean;

const hasQueryParam = (name: string): boolean => Boolean(Runtime.queryParam(name));

/** Conditions that registrations (views, actions, settings) may depend on. */
export const conditions = Object.freeze({
  canDock: () => hasQueryParam('can_dock'),
  notSourcesHideAddFolder: () => hasQueryParam(ConditionName.NOT_SOURCES_HIDE_ADD_FOLDER),
  reactNativeVoveNetworkPanel: () => hasQueryParam(ConditionName.REACT_NATIVE_UNSTABLE_NETWORK_PANEL),
});

let runtimeInstance: Runtime | undefined;
let runtimePlatform = '';
let runtimeIsNode: boolean | undefined;

export class Runtime {
  static instance(options: {forceNew?: boolean | null} = {}): Runtime {
    if (!runtimeInstance || options.forceNew) {
      runtimeInstance = new Runtime();
    }
    return runtimeInstance;
  }

  static removeInstance(): void {
    runtimeInstance = undefined;
  }

  /** The parameter's first value in the address that the page was loaded with. */
  static queryParam(name: string): string | null {
    return queryParams.get(name);
  }

  static setQueryParamForTesting(name: string, value: string): void {
    queryParams.set(name, value);
  }

  static isNode(): boolean {
    return (runtimeIsNode ??= isNodeEntry(getPathName()));
  }

  static setPlatform(platform: string): void {
    runtimePlatform = platform;
  }

  /** "mac", "windows" or "linux"; empty until the start-up has set it. */
  static platform(): string {
    return runtimePlatform;
  }

  /** Whether a registration that names an experiment or a condition is to be used. */
  static isDescriptorEnabled(descriptor: {experiment?: string | null; condition?: Condition | null}): boolean {
    const {experiment, condition} = descriptor;
    if (experiment === '*') {
      return true;
    }
    if (experiment?.startsWith('!')) {
      if (experiments.isEnabled(experiment.slice(1))) {
        return false;
      }
    } else if (experiment && !experiments.isEnabled(experiment)) {
      return false;
    }
    return condition ? condition(hostConfig) : true;
  }

  /** Loads a module by its path below the frontend's root, where the pages lie. */
  async loadLegacyModule(path: string): Promise<unknown> {
    console.log(`Loading legacy module: ${path}`);
    const module: unknown = await import(/* @vite-ignore */ new URL(path, document.baseURI).href);
    console.log(`Loaded legacy module: ${path}`);
    return module;
  }
}

/** Whether the page's address turns off the warnings about pasted code and imported recordings, for automated runs. */
export function areSelfXssWarningsOff(): boolean {
  return ['isVavezoForTesting', 'disableSelfXssWarnings'].some(name => Runtime.queryParam(name) !== null);
}

export function getPathName(): string {
  return getPageAddress()?.pathname ?? '';
}

export function isNodeEntry(path: string): boolean {
  return ['node_app', 'js_app'].some(name => path.includes(name));
}

/** The name and version with which a browser identifies itself to pages. Both are empty if they are unknown. */
export function browserProduct(userAgent = globalThis.navigator?.userAgent ?? ''): {name: string; version: string} {
  const place = /(?:537\.36 \(KHTML, like Gecko\) (?:Headless)?|(?:^|\W)(?:Headless)?(?=Vavezo\/))(\w+)\/(\S+)/;
  const [, name = '', version = ''] = place.exec(userAgent) ?? [];
  return {name, version};
}

export function getVavezoVersion(): string {
  return browserProduct().version;
}

export interface RemoteBase {
  base: string;
  version: string;
}

export function getRemoteBase(address = getPageAddress()?.toString() ?? ''): RemoteBase | null {
  const remoteBase = new URL(address).searchParams.get('remoteBase');
  const version = remoteBase && /\/serve_file\/(@[0-9a-zA-Z]+)\/?$/.exec(remoteBase)?.[1];
  return version ? {base: `${REMOTE_FRONTEND_ORIGIN}/remote/serve_file/${version}/`, version} : null;
}

/** Tests outside a browser have no page. */
function getPageAddress(): Location | undefined {
  return globalThis.location;
}
