/*
 * Keeps a sorted tree with one row for each modified file and announces when the selection
 * changes. The workspace diff supplies the initial files and then reports files that become
 * modified or stop being so, which adds or removes rows. The event carries no data, so a listener
 * asks selectedUISourceCode() for the current file. Each row follows its file's title and dirty
 * state through its own listeners until it is disposed.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {compare} from '#core/platform/StringUtilities.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceDiffImpl} from '#models/workspace_diff/WorkspaceDiff.ts';
import {isSnippetsUISourceCode} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {FileSourceIcon} from '#ui/components/icon_button/FileSourceIcon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  sFromSourceMap: '{PH1} (from source map)',
} as const;
const str_ = i18n.registerUIStrings('panels/changes/ChangesSidebar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface EventTypes {
  SelectedUISourceCodeChanged: undefined;
}

/** The list of changed files. One of them is selected whenever there is any. */
export class ChangesSidebar extends eventMixin<EventTypes, typeof Widget>(Widget) {
  readonly #tree = new TreeOutlineInShadow('NavigationTree');
  /**
   * Finds the row for a file when it has to go. It must hold the same rows as the tree, since its
   * size decides whether the tree can take focus.
   */
  readonly #rows = new Map<UISourceCode, UISourceCodeTreeElement>();

  constructor(workspaceDiff: WorkspaceDiffImpl) {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.pane('sidebar').track({resize: true})}`);
    this.element.style.overflow = 'auto';
    this.#tree.setFocusable(false);
    this.#tree.hideOverflow();
    // Rows are compared by their displayed title, which includes the leading asterisk of a file
    // with uncommitted changes.
    this.#tree.setComparator((a, b) => compare(a.titleAsText(), b.titleAsText()));
    this.#tree.addEventListener('ElementSelected', () => this.dispatchEventToListeners('SelectedUISourceCodeChanged'));
    ARIAUtils.markAsTablist(this.#tree.contentElement);
    this.element.append(this.#tree.element);
    for (const file of workspaceDiff.modifiedUISourceCodes()) {
      this.#add(file);
    }
    workspaceDiff.addEventListener('ModifiedStatusChanged', ({data: {uiSourceCode, isModified}}) =>
      isModified ? this.#add(uiSourceCode) : this.#remove(uiSourceCode),
    );
  }

  selectedUISourceCode(): UISourceCode | null {
    // The cast holds because #add() is the only place that puts elements into the tree.
    return (this.#tree.selectedTreeElement as UISourceCodeTreeElement | null)?.uiSourceCode ?? null;
  }

  #add(file: UISourceCode): void {
    const row = new UISourceCodeTreeElement(file);
    this.#rows.set(file, row);
    this.#tree.setFocusable(true);
    this.#tree.appendChild(row);
    // Only the first file into an empty selection is selected; later ones leave the user's choice
    // alone.
    if (!this.#tree.selectedTreeElement) {
      row.select(true);
    }
  }

  #remove(file: UISourceCode): void {
    const row = this.#rows.get(file);
    if (!row) {
      return;
    }
    this.#rows.delete(file);
    // The selection moves before the row leaves the tree, to the previous row or else the next.
    // With rows a, b and c, removing b selects a, and removing a selects b. If the row is the last
    // one left, there is no neighbour, so it is deselected and the event is sent by hand to let
    // listeners see null.
    if (row === this.#tree.selectedTreeElement && !(row.previousSibling ?? row.nextSibling)?.select(true)) {
      row.deselect();
      this.dispatchEventToListeners('SelectedUISourceCodeChanged');
    }
    this.#tree.removeChild(row);
    row.dispose();
    this.#tree.setFocusable(this.#rows.size > 0);
  }
}

class UISourceCodeTreeElement extends TreeElement {
  readonly uiSourceCode: UISourceCode;
  readonly #listeners: EventDescriptor[];

  constructor(file: UISourceCode) {
    super();
    this.uiSourceCode = file;
    const contentType = file.contentType().name();
    this.listItemElement.classList.add(`navigator-${contentType}-tree-item`);
    ARIAUtils.markAsTab(this.listItemElement);
    const icon = new FileSourceIcon(isSnippetsUISourceCode(file) ? 'snippet' : 'document');
    icon.data = {contentType, width: 18, height: 18};
    this.setLeadingIcons([icon]);
    // The descriptors are kept because the file can outlive its row. Without dispose() it would go
    // on updating a row that is no longer in the tree.
    this.#listeners = (['TitleChanged', 'WorkingCopyChanged', 'WorkingCopyCommitted'] as const).map(event =>
      file.addEventListener(event, () => this.#updateTitle()),
    );
    this.#updateTitle();
  }

  #updateTitle(): void {
    const file = this.uiSourceCode;
    // A file main.css with uncommitted edits is shown as *main.css, and loses the asterisk on the
    // update after the commit.
    this.title = (file.isDirty() ? '*' : '') + file.displayName();
    this.tooltip = file.contentType().isFromSourceMap()
      ? i18nString(UIStrings.sFromSourceMap, {PH1: file.displayName()})
      : file.url();
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
  }
}
