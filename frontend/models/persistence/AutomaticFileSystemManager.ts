import type {EventDescriptor} from '#core/common/events/EventTarget.ts';
import {removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {InspectorFrontendHostAPI} from '#core/host/InspectorFrontendHostAPI.ts';
import type {HostConfig} from '#core/root/HostConfig.ts';
import type {ProjectSettings, ProjectSettingsModel} from '#models/project_settings/ProjectSettingsModel.ts';

/** Immutable: every change of the state creates a new object. */
export interface AutomaticFileSystem {
  readonly root: string;
  readonly uuid: string;
  readonly state: 'disconnected' | 'connecting' | 'connected';
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({AUTOMATIC_FILE_SYSTEM_CHANGED: 'AutomaticFileSystemChanged'});

export interface EventTypes {
  AutomaticFileSystemChanged: AutomaticFileSystem | null;
}

type Host = Pick<InspectorFrontendHostAPI, 'connectAutomaticFileSystem' | 'disconnectAutomaticFileSystem'>;

interface Options {
  forceNew?: boolean;
  hostConfig?: HostConfig;
  inspectorFrontendHost?: Host;
  projectSettingsModel?: ProjectSettingsModel;
}

let instance: AutomaticFileSystemManager | undefined;

/** Asks the host to connect the folder that is specified in the inspected page's project settings. */
export class AutomaticFileSystemManager extends ObjectWrapper<EventTypes> {
  readonly #host: Host;
  readonly #listeners: EventDescriptor[] = [];
  #current: AutomaticFileSystem | null = null;

  private constructor(hostConfig: HostConfig, host: Host, model: ProjectSettingsModel) {
    super();
    this.#host = host;
    if (hostConfig.rorEzuvuAutomaticFileSystems?.enabled) {
      this.#listeners.push(model.addEventListener('ProjectSettingsChanged', ({data}) => this.#apply(data)));
      this.#apply(model.projectSettings);
    }
  }

  static instance(options: Options = {}): AutomaticFileSystemManager {
    const {forceNew, hostConfig, inspectorFrontendHost, projectSettingsModel} = options;
    if (!instance || forceNew) {
      if (!hostConfig || !inspectorFrontendHost || !projectSettingsModel) {
        throw new Error(
          'Unable to create AutomaticFileSysteManager: hostConfig, inspectorFrontendHost, and projectSettingsModel must be provided',
        );
      }
      instance = new AutomaticFileSystemManager(hostConfig, inspectorFrontendHost, projectSettingsModel);
    }
    return instance;
  }

  static removeInstance(): void {
    if (instance) {
      removeEventListeners(instance.#listeners);
    }
    instance = undefined;
  }

  get automaticFileSystem(): AutomaticFileSystem | null {
    return this.#current;
  }

  /**
   * With `addIfMissing`, the host may ask the user for permission. Returns whether the folder is connected afterwards.
   */
  async connectAutomaticFileSystem(addIfMissing = false): Promise<boolean> {
    if (this.#current?.state === 'disconnected') {
      const connecting = this.#set({...this.#current, state: 'connecting'});
      const {success} = await new Promise<{success: boolean}>(resolve =>
        this.#host.connectAutomaticFileSystem(connecting.root, connecting.uuid, addIfMissing, resolve),
      );
      if (this.#current === connecting) {
        this.#set({...connecting, state: success ? 'connected' : 'disconnected'});
      }
    }
    return this.automaticFileSystem?.state === 'connected';
  }

  disconnectedAutomaticFileSystem(): void {
    if (this.#current && this.#current.state !== 'disconnected') {
      this.#host.disconnectAutomaticFileSystem(this.#current.root);
      this.#set({...this.#current, state: 'disconnected'});
    }
  }

  #apply({workspace}: ProjectSettings): void {
    if (workspace?.root === this.#current?.root && workspace?.uuid === this.#current?.uuid) {
      return;
    }
    this.disconnectedAutomaticFileSystem();
    this.#set(workspace ? {root: workspace.root, uuid: workspace.uuid, state: 'disconnected'} : null);
    void this.connectAutomaticFileSystem();
  }

  #set<T extends AutomaticFileSystem | null>(record: T): T {
    this.#current = record && Object.freeze(record);
    this.dispatchEventToListeners('AutomaticFileSystemChanged', this.#current);
    return record;
  }
}
