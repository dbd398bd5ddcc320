/*
 * Follows an issue from a real page to the message on its line in the workspace, and checks that a
 * reload replaces the old mark rather than adding a second one.
 */
import {expect, test} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {createBindings} from '#testing/bindings.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {IssuesManager} from './IssuesManager.ts';
// Imported in advance, because compiling these takes long on a busy machine.
import './descriptions/files.ts';
import './kinds/registerIssueKinds.ts';

test('a late import is marked on its line, also after a reload', async () => {
  createSettings();
  registerModels();
  createBindings();
  const manager = IssuesManager.instance({forceNew: true});
  const {target, page} = await attachToPage('issues');
  TargetManager.instance().setScopeTarget(target);
  const marks = () =>
    WorkspaceImpl.instance()
      .uiSourceCodes()
      .filter(file => file.name() === 'late.css')
      .map(file => Array.from(file.messages(), message => `${message.range.startLine}: ${message.text()}`));
  // Polled, because the title is loaded asynchronously before a mark appears. Lines count from
  // zero.
  await expect.poll(marks).toEqual([['1: An @import rule comes too late']]);
  // Subscribed before the reload is sent, so that an event during the reload isn't missed.
  const cleared = manager.once('FullUpdateRequired');
  page.setFile('late.css', 'p { margin: 0; }\n\n@import "other.css";');
  await page.send('Page.reload');
  await cleared;
  await expect.poll(marks).toEqual([['2: An @import rule comes too late']]);
});
