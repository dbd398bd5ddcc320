/*
 * Offers an extension's plugin to the Recorder. The name, media type and capabilities are answered
 * at once from the description, while converting and replaying are requests over the port that the
 * base class settles. The plugin's only valid event is its withdrawal, which closes the port and
 * takes the plugin out of the manager.
 */
import {ExtensionEndpoint} from './ExtensionEndpoint.ts';
import {RecorderPluginManager} from './RecorderPluginManager.ts';

export type RecorderCapability = 'export' | 'replay';

export interface RecorderPluginDescription {
  name: string;
  /** The media type of exported recordings. */
  mediaType?: string;
  capabilities: RecorderCapability[];
}

/** A plugin of an extension that turns recordings into texts of its own format, or replays them. */
export class RecorderExtensionEndpoint extends ExtensionEndpoint {
  readonly #description: RecorderPluginDescription;

  constructor(description: RecorderPluginDescription, port: MessagePort) {
    super(port);
    this.#description = description;
  }

  getName(): string {
    return this.#description.name;
  }

  getMediaType(): string | undefined {
    return this.#description.mediaType;
  }

  getCapabilities(): RecorderCapability[] {
    // Callers get the description's own array, so changing it would change the plugin's
    // capabilities.
    return this.#description.capabilities;
  }

  stringify(recording: object): Promise<string> {
    return this.sendRequest('stringify', {recording});
  }

  stringifyStep(step: object): Promise<string> {
    return this.sendRequest('stringifyStep', {step});
  }

  replay(recording: object): Promise<void> {
    return this.sendRequest('replay', {recording});
  }

  protected override handleEvent({event}: {event: string}): void {
    if (event !== 'unregisteredRecorderExtensionPlugin') {
      // Unlike the language plugins' channel, this one treats an unknown event as an error.
      throw new Error(`Unrecognized Recorder extension endpoint event: ${event}`);
    }
    this.unregister();
  }

  /** Pending requests fail. */
  unregister(): void {
    // Open requests are rejected before the manager tells its listeners that the plugin is gone.
    this.disconnect();
    RecorderPluginManager.instance().removePlugin(this);
  }
}
