import {mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {expect, onTestFinished, test, vi} from 'vitest';
import {Downloads, hideDownloadList} from './Downloads.ts';

test.each([[undefined], [{zoom: 2}]])("the browser's list of downloads is turned off beside %j", async others => {
  const session = mkdtempSync(join(tmpdir(), 'workbench-test-'));
  onTestFinished(() => rmSync(session, {recursive: true}));
  const file = join(session, 'Default', 'Preferences');
  if (others) {
    mkdirSync(join(session, 'Default'));
    writeFileSync(file, JSON.stringify(others));
  }
  await hideDownloadList(session);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({...others, download_bubble: {partial_view_enabled: false}});
});

test('a file that could not be written is not reported as saved', async () => {
  const tell = vi.fn();
  const downloads = new Downloads('/nowhere', tell);
  downloads.began({guid: 'a', suggestedFilename: 'log.har'});
  await downloads.progressed({guid: 'a', state: 'inProgress'});
  await downloads.progressed({guid: 'a', state: 'canceled'});
  expect(tell.mock.calls).toMatchObject([[{type: 'warning', message: '未能保存 log.har'}]]);
});
