/*
 * Fetches a JSON file with project settings from the server of the inspected page, if that server
 * is local, and announces each new result. A change of the page's address starts a load; loads run
 * one after another, and only the result of the latest is kept. A failed load counts as empty
 * settings, so users of the model needn't handle errors. The first call of `instance()` has to
 * pass all dependencies, later ones may omit them.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {HostConfig} from '#core/root/HostConfig.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {PageResourceLoader} from '#core/sdk/page/PageResourceLoader.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {TargetManager} from '#core/sdk/target/TargetManager.ts';

const SETTINGS_PATH = '/.well-known/appspecific/tavrin.rorezuvu.json';
const BUILT_IN_FRONTEND = 'rorezuvu://rorezuvu/bundled/';

/** Also contains all other fields of the file, unchanged. */
export interface ProjectSettings {
  readonly workspace?: {readonly root: string; readonly uuid: string};
}

/**
 * One shared object, because settings are compared by identity: a page without settings that
 * follows another such page causes no event.
 */
const NO_SETTINGS: ProjectSettings = Object.freeze({});

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({PROJECT_SETTINGS_CHANGED: 'ProjectSettingsChanged'});

export interface EventTypes {
  ProjectSettingsChanged: ProjectSettings;
}

interface Options {
  forceNew?: boolean;
  hostConfig?: HostConfig;
  pageResourceLoader?: PageResourceLoader;
  targetManager?: TargetManager;
}

let instance: ProjectSettingsModel | undefined;

/** The project settings that a page from a local server provides. */
export class ProjectSettingsModel extends ObjectWrapper<EventTypes> {
  readonly #loader: PageResourceLoader;
  readonly #listeners: EventDescriptor[] = [];
  #settings = NO_SETTINGS;
  #latestLoad = Promise.resolve();

  private constructor(hostConfig: HostConfig, loader: PageResourceLoader, targetManager: TargetManager) {
    super();
    this.#loader = loader;
    // The model can still be used when the feature is off, but it keeps the empty settings and
    // loads nothing.
    if (!hostConfig.rorEzuvuWellKnown?.enabled) {
      return;
    }
    this.#listeners.push(
      targetManager.addEventListener('InspectedURLChanged', ({data: target}) => {
        // Only the page itself determines the project, not its frames and workers.
        if (target === targetManager.primaryPageTarget()) {
          this.#reload(target);
        }
      }),
    );
    // A page that is attached already may not report a change of its address, so it is loaded
    // right away.
    const target = targetManager.primaryPageTarget();
    if (target) {
      this.#reload(target);
    }
  }

  static instance({forceNew, hostConfig, pageResourceLoader, targetManager}: Options = {}): ProjectSettingsModel {
    if (!instance || forceNew) {
      if (!hostConfig || !pageResourceLoader || !targetManager) {
        throw new Error(
          'Unable to create ProjectSettingsModel: hostConfig, pageResourceLoader, and targetManager must be provided',
        );
      }
      instance = new ProjectSettingsModel(hostConfig, pageResourceLoader, targetManager);
    }
    return instance;
  }

  static removeInstance(): void {
    if (instance) {
      removeEventListeners(instance.#listeners);
    }
    instance = undefined;
  }

  get projectSettings(): ProjectSettings {
    return this.#settings;
  }

  /** Resolves to the settings when they have been loaded. */
  get projectSettingsPromise(): Promise<ProjectSettings> {
    // Waits for the load that is the latest when the property is read, not for loads that start
    // afterwards.
    return this.#latestLoad.then(() => this.#settings);
  }

  #reload(target: Target): void {
    const load: Promise<void> = this.#latestLoad.then(async () => {
      const settings = await this.#load(target).catch((error: Error) => {
        console.debug(`Could not load project settings for ${target.inspectedURL()}: ${error.message}`);
        return NO_SETTINGS;
      });
      // If the address changes from A to B while A is loading, `#latestLoad` already belongs to B,
      // and the result for A is dropped. The comparison works because this callback runs only
      // after `load` has been assigned below.
      if (load === this.#latestLoad && settings !== this.#settings) {
        this.#settings = settings;
        this.dispatchEventToListeners('ProjectSettingsChanged', settings);
      }
    });
    this.#latestLoad = load;
  }

  async #load(target: Target): Promise<ProjectSettings> {
    const frame = target.model(ResourceTreeModel)?.mainFrame;
    if (!frame) {
      return NO_SETTINGS;
    }
    const isFrontend = frame.url.startsWith(BUILT_IN_FRONTEND);
    const mayLoad = isFrontend
      ? new URL(frame.url).searchParams.get('debugFrontend') === 'true'
      : isLocalHost(frame.securityOrigin);
    if (!mayLoad) {
      return NO_SETTINGS;
    }
    const url = new URL((isFrontend ? '/bundled' : '') + SETTINGS_PATH, frame.url).href;
    const initiator = {target, frameId: frame.id, initiatorUrl: frame.url as UrlString};
    const {content} = await this.#loader.loadResource(url, initiator);
    return parseSettings(content);
  }
}

function isLocalHost(origin: string | null): boolean {
  // An origin that is missing or can't be parsed yields an empty host, which doesn't match.
  const host = URL.parse(origin ?? '')?.hostname ?? '';
  return /^(?:(?:.+\.)?localhost\.?|127(?:\.\d+){3}|\[::1\])$/.test(host);
}

function parseSettings(text: string): ProjectSettings {
  const settings = JSON.parse(text);
  // The field may be absent. For a file that contains just a number or null, `in` throws, and the
  // load counts as failed.
  if ('workspace' in settings) {
    const {workspace} = settings;
    if (typeof workspace !== 'object' || workspace === null) {
      throw new Error('Invalid "workspace" field');
    }
    for (const field of ['root', 'uuid']) {
      if (typeof workspace[field] !== 'string') {
        throw new Error(`Invalid or missing "workspace.${field}" field`);
      }
    }
  }
  return Object.freeze(settings);
}
