/*
 * Runs the page's plugin registry against the inspector's endpoints over real message ports. Only
 * the channel is faked: it records the fields of a registration command, and the tests take the
 * port from there and hand it to an endpoint. A call on the endpoint thus goes through the port to
 * the plugin object and back. The registry is shared by the tests, so each test needs plugin
 * objects of its own.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {ExtensionPageChannel} from './api/ExtensionPageChannel.ts';
import {type LanguagePlugin, PluginRegistry, type RecorderPlugin} from './api/plugins.ts';
import {LanguageExtensionEndpoint, type SupportedScriptTypes} from './LanguageExtensionEndpoint.ts';
import type {CommandFields} from './protocol.ts';
import {RecorderExtensionEndpoint} from './RecorderExtensionEndpoint.ts';

/**
 * Joins the fields of both registration commands, so that one list can hold either kind.
 */
type Fields = CommandFields['registerLanguageExtensionPlugin'] & CommandFields['registerRecorderExtensionPlugin'];
const commands: Fields[] = [];
/**
 * Records the fields and resolves to undefined. It ignores the transfer list, so the port stays
 * usable in the test.
 */
const channel = {request: async (_name: string, fields: never) => void commands.push(fields)};
const registry = new PluginRegistry(channel as unknown as ExtensionPageChannel);
const types: SupportedScriptTypes = {language: 'WebAssembly', symbol_types: ['EmbeddedDWARF']};

beforeEach(() => {
  // Empties the list in place, because the fake channel keeps pushing to this same array.
  commands.length = 0;
  vi.spyOn(console, 'time').mockImplementation(() => {});
  vi.spyOn(console, 'timeEnd').mockImplementation(() => {});
});

async function languagePlugin(plugin: LanguagePlugin, allowFileAccess = false): Promise<LanguageExtensionEndpoint> {
  await registry.registerLanguagePlugin(plugin, 'C', types);
  // `splice(0)` takes the command out as well, so the next call of this helper finds its own
  // command in the first place.
  const [{port, supportedScriptTypes}] = commands.splice(0);
  const description = {name: 'C', extensionOrigin: 'https://c.test', allowFileAccess, supportedScriptTypes};
  return new LanguageExtensionEndpoint(description, port);
}

test('A language plugin is asked through its port; what it lacks is no answer or a failure', async () => {
  const plugin = {
    getScopeInfo: (type: unknown) => ({type, typeName: 'Local'}),
    getFunctionInfo: () => {
      throw new Error('no symbols');
    },
  };
  const endpoint = await languagePlugin(plugin);
  await expect(endpoint.getScopeInfo('LOCAL')).resolves.toEqual({type: 'LOCAL', typeName: 'Local'});
  // The error is thrown on the plugin's side. Only its message crosses the port, and the endpoint
  // turns it into a rejection again.
  await expect(endpoint.getFunctionInfo({} as never)).rejects.toThrow('no symbols');
  await expect(endpoint.getMappedLines('id', 'a.c')).resolves.toBeUndefined();
  // Resolves because the plugin has no `evaluate` either; without values there are no properties
  // to ask for.
  await expect(endpoint.getProperties('1')).resolves.toBeUndefined();
  await expect(endpoint.releaseObject('1')).rejects.toThrow('Unknown language plugin method releaseObject');
  // The plugin is still registered from above. The error comes as a direct throw, so the call is
  // wrapped in a function.
  expect(() => registry.registerLanguagePlugin(plugin, 'C', types)).toThrow("Tried to register plugin 'C' twice");
});

test('A language plugin gets files only where its extension may read them', async () => {
  // Has just the members that the test needs, hence the cast.
  const script = (contentURL: string, externalURL?: string) =>
    ({
      sourceURL: contentURL,
      contentURL: () => contentURL,
      scriptLanguage: () => 'WebAssembly',
      debugSymbols: {type: 'EmbeddedDWARF', externalURL},
    }) as unknown as Script;
  // The third script comes from the web but has its symbols in a local file, so both addresses
  // must be looked at.
  const scripts = [
    script('https://a.test/a.wasm'),
    script('file:///a.wasm'),
    script('https://a.test/a.wasm', 'file:///s'),
  ];
  const addRawModule = vi.fn(() => ['a.c']);
  // The elements are awaited one after the other, so the two registrations can't mix up their
  // recorded commands.
  const [confined, trusted] = [
    await languagePlugin({addRawModule}),
    await languagePlugin({addRawModule: () => []}, true),
  ];
  expect(scripts.map(item => confined.handleScript(item))).toEqual([true, false, false]);
  expect(scripts.map(item => trusted.handleScript(item))).toEqual([true, true, true]);
  await expect(confined.addRawModule('id', '', {url: 'file:///a.wasm'})).resolves.toEqual([]);
  // The empty list came from the endpoint itself, as the plugin would have answered with "a.c".
  expect(addRawModule).not.toHaveBeenCalled();
});

test('What a recorder plugin can do follows from its members', async () => {
  const stringify = () => '';
  const replay = () => {
    // Checks the flag from within the call. A failure here is thrown into the registry, which
    // answers it as an error over the port.
    expect(registry.isStartingReplay).toBe(true);
  };
  // The first plugin can turn a recording into text but not a single step, so it must not be
  // announced as able to export.
  const plugins: RecorderPlugin[] = [{stringify}, {stringify, stringifyStep: stringify, replay}];
  for (const plugin of plugins) {
    await registry.registerRecorderPlugin(plugin, 'Prose');
  }
  expect(commands.map(({capabilities}) => capabilities)).toEqual([[], ['export', 'replay']]);
  // Skips the first plugin, which has no `replay`.
  const [, {port, capabilities}] = commands;
  await new RecorderExtensionEndpoint({name: 'Prose', capabilities}, port).replay({});
  // The flag must be down again once the replay has been answered.
  expect(registry.isStartingReplay).toBe(false);
});
