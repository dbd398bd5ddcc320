/*
 * Fills the file list from the projects that aren't service projects and opens the chosen file in
 * the editor. Listing, ranking and drawing come from the base class; this adds the scores of the
 * files viewed before, an icon for each row and the opening itself. While a file opens, keys are
 * held back until its editor has loaded or a time limit has passed.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {holdKeys} from '#ui/legacy/dom/holdKeys.ts';
import {currentSourceFrame, currentSourcesView} from './currentEditor.ts';
import {FilteredUISourceCodeListProvider} from './FilteredUISourceCodeListProvider.ts';

/**
 * In milliseconds.
 */
const LONGEST_WAIT = 3000;

/** Opens a file of the workspace. Until something is typed, the files viewed last come first. */
export class OpenFileQuickOpen extends FilteredUISourceCodeListProvider {
  constructor() {
    super('source-file');
  }

  override attach(): void {
    // Set before the base class attaches, because a short list is refreshed during that very call.
    this.defaultScores = currentSourcesView()?.defaultUISourceCodeScores() ?? null;
    super.attach();
  }

  protected override filterProject(project: Project): boolean {
    return !project.isServiceProject();
  }

  protected uiSourceCodeSelected(file: UISourceCode | null, lineNumber?: number, columnNumber?: number): void {
    userMetrics.actionTaken(Action.SelectFileFromFilePicker);
    if (file) {
      // What is typed until the file is open is meant for it.
      const opened = this.#open(lineNumber === undefined ? file : file.uiLocation(lineNumber, columnNumber));
      // The keys are held from this call on; what it returns runs when opening ends, even if it
      // fails.
      void opened.finally(holdKeys(document.documentElement, true));
    }
  }

  async #open(place: UISourceCode | UILocation): Promise<void> {
    await reveal(place);
    // Read after the reveal, since the current editor could be that of another file before.
    // Without an editor this is undefined, which ends the race below at once.
    const loaded = currentSourceFrame()?.whenLoaded();
    // A program that hangs may never give its text.
    await Promise.race([loaded, new Promise(resolve => setTimeout(resolve, LONGEST_WAIT))]);
  }

  override renderItem(index: number, query: string, title: Element, subtitle: Element): void {
    super.renderItem(index, query, title, subtitle);
    const file = this.fileAt(index);
    if (file) {
      const icon = new Icon();
      icon.data = {...PanelUtils.iconDataForResourceType(file.contentType()), width: '18px', height: '18px'};
      title.parentElement?.before(icon);
    }
  }

  override renderAsTwoRows(): boolean {
    return true;
  }
}
