/*
 * Connects the real settings model to the automatic file system manager and follows a settings
 * file from a served page to the host's connect and disconnect calls. Only the host is faked. The
 * file is valid first and then replaced by an invalid one, which must end the connection.
 */
import {expect, test, vi} from 'vitest';
import {PageResourceLoader} from '#core/sdk/page/PageResourceLoader.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {AutomaticFileSystemManager} from '#models/persistence/AutomaticFileSystemManager.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {ProjectSettingsModel} from './ProjectSettingsModel.ts';

const FILE = '.well-known/appspecific/tavrin.rorezuvu.json';

test('the folder in the settings of a local page is connected, and disconnected if they become invalid', async () => {
  createSettings();
  registerModels();
  vi.spyOn(console, 'debug').mockReturnValue();
  const {page} = await attachToPage({'index.html': '', [FILE]: '{"workspace": {"root": "/shop", "uuid": "1"}}'});
  const hostConfig = {rorEzuvuWellKnown: {enabled: true}, rorEzuvuAutomaticFileSystems: {enabled: true}};
  const disconnectAutomaticFileSystem = vi.fn();
  const manager = AutomaticFileSystemManager.instance({
    forceNew: true,
    hostConfig,
    inspectorFrontendHost: {
      // Answers at once with the flag that it was given, so connecting with `true` succeeds
      // without a native host.
      connectAutomaticFileSystem: (_root, _uuid, success, answer) => answer({success}),
      disconnectAutomaticFileSystem,
    },
    projectSettingsModel: ProjectSettingsModel.instance({
      forceNew: true,
      hostConfig,
      pageResourceLoader: PageResourceLoader.instance({forceNew: true}),
      targetManager: TargetManager.instance(),
    }),
  });
  await expect.poll(() => manager.automaticFileSystem).toEqual({root: '/shop', uuid: '1', state: 'disconnected'});
  expect(await manager.connectAutomaticFileSystem(true)).toBe(true);

  // A number as `uuid` makes the parser throw, so the model falls back to empty settings.
  await page.setFile(FILE, '{"workspace": {"root": "/shop", "uuid": 1}}');
  // The added query changes the inspected address, which is what triggers another load.
  await page.send('Page.navigate', {url: `${page.url}?again`});
  await expect.poll(() => manager.automaticFileSystem).toBe(null);
  expect(disconnectAutomaticFileSystem).toHaveBeenCalledWith('/shop');
});
