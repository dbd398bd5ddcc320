/*
 * Runs FieldDataManager against a replaced `fetch` and checks how many queries it sends, which
 * result it keeps and when it warns. `setUp` gives the test a fresh manager and turns the posted
 * body of each query into the response that the test chooses.
 */
import {expect, onTestFinished, test, vi} from 'vitest';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {createSettings} from '#testing/settings.ts';
import {hasFieldData} from './FieldData.ts';
import {FieldDataManager} from './FieldDataManager.ts';

function setUp(answer: (body: {url?: string}) => Promise<Response> | Response, endpoint = 'https://service.example') {
  // The settings must exist before the manager, whose constructor creates its own from them.
  // `forceNew` also gives it an empty cache.
  createSettings();
  const fetch = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (_url, init) => await answer(JSON.parse(init!.body as string)));
  vi.spyOn(TargetManager.instance(), 'inspectedURL').mockReturnValue('https://page.example/');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  const manager = FieldDataManager.instance({forceNew: true});
  manager.endpointSetting.set(endpoint);
  return {manager, fetch};
}

// One fetch makes 2 page scopes × 4 device scopes = 8 queries. "No data" is cached, so the second
// fetch adds none. Failures are not, so it makes 8 + 8 = 16, and their equal messages become one
// warning.
test.each([
  ['no service is named', '', 'https://page.example/', 200, 0, 0],
  ['the page is local', undefined, 'http://localhost:3000/', 200, 0, 0],
  ['the service has no data', undefined, 'https://page.example/', 404, 8, 0],
  ['the service fails', undefined, 'https://page.example/', 500, 16, 1],
])('queries of two fetches, and warnings, when %s', async (_name, endpoint, url, status, queries, warnings) => {
  const {manager, fetch} = setUp(() => Response.json({error: {status: 'NOT_FOUND'}}, {status}), endpoint);
  await manager.getFieldDataForPage(url);
  const result = await manager.getFieldDataForPage(url);
  expect([hasFieldData(result), result.warnings.length]).toEqual([false, warnings]);
  expect(fetch).toHaveBeenCalledTimes(queries);
});

test('an older refresh does not replace a newer one', async () => {
  let release = (): void => {};
  const late = new Promise<void>(resolve => (release = resolve));
  const {manager, fetch} = setUp(async key => {
    // Only queries for the old page wait. Queries by origin have no `url` and are answered at
    // once.
    await (key.url?.endsWith('old') ? late : null);
    return Response.json({record: {key}});
  });
  const configure = (path: string) =>
    manager
      .getConfigSetting()
      .set({enabled: true, overrideEnabled: true, override: `https://a.example/${path}`, originMappings: []});
  configure('old');
  // Changing the config has already started a refresh. This one shares its cached queries, hence 8
  // fetches below and not 16.
  const older = manager.refresh();
  await expect.poll(() => fetch.mock.calls.length).toBe(8);
  configure('new');
  await manager.refresh();
  // The old answers come only after the new result is in place, so they would overwrite it if the
  // manager didn't compare refresh numbers.
  release();
  await older;
  expect(manager.getSelectedFieldResponse()?.record.key?.url).toBe('https://a.example/new');
});

test('a damaged origin mapping costs only itself', async () => {
  const mapping = {developmentOrigin: 'http://localhost', productionOrigin: 'https://a.example'};
  const {manager} = setUp(() => Response.json({error: {status: 'NOT_FOUND'}}, {status: 404}));
  const config = manager.getConfigSetting();
  config.set({...config.get(), originMappings: [null as never, mapping]});
  expect(manager.originMappings()).toEqual([mapping]);
  expect((await manager.getConfiguredFieldData('http://localhost/shop')).warnings).toHaveLength(1);
});
