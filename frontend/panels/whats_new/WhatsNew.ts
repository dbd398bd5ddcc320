/*
 * Decides at startup whether the release note opens by itself, and handles the help actions that
 * open web pages. The decision compares the number in the note with the last one stored in the
 * settings.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {getReleaseNote} from './ReleaseNoteText.ts';

/** Opens the note once after an update, and never at the very first start. Returns whether it did. */
export function showReleaseNoteIfNeeded(): boolean {
  const seenSetting = Settings.instance().createSetting('releaseNoteVersionSeen', 0);
  const seen = seenSetting.get();
  const {version} = getReleaseNote();
  // With a note of version 77, a stored 76 opens it if the setting allows, a stored 77 doesn't,
  // and 0 means that nothing has been stored yet.
  const opens = seen > 0 && seen < version && moduleSetting<boolean>('help.show-release-note').get();
  // When the setting alone prevents the opening, the old number stays, so the note can still open
  // at a later start once the setting is turned on.
  if (opens || !seen) {
    seenSetting.set(version);
  }
  if (opens) {
    void ViewManager.instance().showView('release-note', true);
  }
  return opens;
}

export class HelpActionDelegate implements ActionDelegate {
  handleAction(_context: Context, actionId: string): boolean {
    // Any id other than 'help.release-notes' leads to the page for reporting an issue.
    openInNewTab(actionId === 'help.release-notes' ? getReleaseNote().link : documentationAddress('report-an-issue'));
    return true;
  }
}
