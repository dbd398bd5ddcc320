/*
 * Adapts an extension's endpoint to the converter interface. Names, media types and texts come
 * from the plugin, and each text is split from the source map that may come with it.
 */
import type {RecorderExtensionEndpoint} from '#models/extensions/RecorderExtensionEndpoint.ts';
import type {Step, UserFlow} from '../models/Schema.ts';
import type {Converter, SourceMap} from './Converter.ts';
import {splitSourceMap} from './sourceMap.ts';

/** Prefix of the ids of extensions' converters. */
export const EXTENSION_PREFIX = 'extension_';

const FILE_EXTENSIONS: ReadonlyMap<string | undefined, string> = new Map([
  ['application/json', '.json'],
  ['application/javascript', '.js'],
  ['text/javascript', '.js'],
  ['application/typescript', '.ts'],
  ['text/typescript', '.ts'],
]);

/** A format that an extension writes. */
export class ExtensionConverter implements Converter {
  readonly #index: number;
  readonly #plugin: RecorderExtensionEndpoint;

  /** `index` counts the plugins that can export. */
  constructor(index: number, plugin: RecorderExtensionEndpoint) {
    this.#index = index;
    this.#plugin = plugin;
  }

  /**
   * The plugin with index 0 gets `extension_0`, so the id follows the position and not the
   * plugin's name.
   */
  getId(): string {
    return EXTENSION_PREFIX + this.#index;
  }

  getFormatName(): string {
    return this.#plugin.getName();
  }

  getFilename(flow: UserFlow): string {
    // A recording titled Login becomes Login.ts for `text/typescript`; an unlisted or absent media
    // type adds no extension.
    return flow.title + (FILE_EXTENSIONS.get(this.#plugin.getMediaType()) ?? '');
  }

  getMediaType(): string | undefined {
    return this.#plugin.getMediaType();
  }

  async stringify(flow: UserFlow): Promise<[string, SourceMap | undefined]> {
    return splitSourceMap(await this.#plugin.stringify(flow));
  }

  async stringifyStep(step: Step): Promise<string> {
    // Only the text is kept, as the interface has no source map for single steps.
    return splitSourceMap(await this.#plugin.stringifyStep(step))[0];
  }
}
