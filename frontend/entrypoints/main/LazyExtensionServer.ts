/*
 * Stands in for the extension server until an extension arrives: it remembers the inspected tab's
 * id from host events and imports the real server on first use.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Events} from '#core/host/InspectorFrontendHostAPI.ts';
import type {ExtensionDescription} from '#models/extensions/protocol.ts';
import type {ExtensionServer} from '#panels/extensions/ExtensionServer.ts';

/** Takes the extensions that a host adds. Their server is loaded with the first, since most hosts have none. */
export class LazyExtensionServer {
  #inspectedTabId: string | null = null;

  constructor() {
    InspectorFrontendHostInstance.events.addEventListener(Events.SetInspectedTabId, ({data}) => {
      this.#inspectedTabId = data;
    });
  }

  initializeExtensions(): void {
    InspectorFrontendHostInstance.setAddExtensionCallback(description => {
      void this.addExtension(description as unknown as ExtensionDescription);
    });
  }

  async addExtension(description: ExtensionDescription): Promise<boolean | undefined> {
    return (await this.load()).addExtension(description);
  }

  async load(): Promise<ExtensionServer> {
    const {ExtensionServer} = await import('#panels/extensions/ExtensionServer.ts');
    const server = ExtensionServer.instance();
    // The id may have been announced before the server was loaded, so it is handed over here. An
    // id that the server already has is kept.
    server.inspectedTabId ??= this.#inspectedTabId;
    return server;
  }
}
