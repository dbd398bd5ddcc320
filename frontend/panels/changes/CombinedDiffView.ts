/*
 * Renders one collapsible section with a line diff for each modified file, and keeps the list
 * current while the widget is showing. Showing the view starts a listener for changes to the set
 * of modified files. Each such event brings the per-file diff subscriptions into line with the new
 * set and requests an update, and `performUpdate` then fetches the diffs and renders them. Hiding
 * the view ends the listener and the subscriptions. A separate set of just-copied files decides
 * whether a section offers its copy button or a short notice.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {compare} from '#core/platform/StringUtilities.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {LineDiff} from '#models/text_utils/TextDiff.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceDiffImpl} from '#models/workspace_diff/WorkspaceDiff.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/diff_view/DiffView.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {Directives, html, render, type TemplateResult} from '#ui/lit/lit.ts';
import styles from './combinedDiffView.css?inline';

const UIStrings = {
  copied: 'Copied to clipboard',
  copy: 'Copy',
} as const;
const str_ = i18n.registerUIStrings('panels/changes/CombinedDiffView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In milliseconds: how long the notice stands in place of the copy button.
 */
const COPIED_NOTICE_TIME = 1000;

/** The diffs of all changed files, one below the other. */
export class CombinedDiffView extends Widget {
  #workspaceDiff?: WorkspaceDiffImpl;
  /**
   * The files whose diff events are subscribed to at present. Only `#setFiles` writes it, so that
   * list and subscriptions stay in step.
   */
  #files: UISourceCode[] = [];
  /**
   * Kept apart from the DOM, so that a render caused by a changed diff still shows the notice.
   */
  readonly #copied = new Set<UISourceCode>();

  constructor(element?: HTMLElement) {
    super(false, false, element);
    this.registerRequiredCSS(styles);
  }

  /**
   * While the view is hidden the object is only stored, as `wasShown` will follow it later.
   */
  set workspaceDiff(workspaceDiff: WorkspaceDiffImpl) {
    if (workspaceDiff !== this.#workspaceDiff) {
      this.#workspaceDiff = workspaceDiff;
      if (this.isShowing()) {
        this.#follow();
      }
    }
  }

  override wasShown(): void {
    super.wasShown();
    this.#follow();
  }

  /**
   * Setting an empty list unsubscribes from each file's diff, so these events no longer request
   * updates of a hidden view.
   */
  override willHide(): void {
    this.#workspaceDiff?.removeEventListener('ModifiedStatusChanged', this.#filesChanged, this);
    this.#setFiles([]);
  }

  /**
   * The set may have changed while nobody listened, so it is read at once and not only at the next
   * event.
   */
  #follow(): void {
    this.#workspaceDiff?.addEventListener('ModifiedStatusChanged', this.#filesChanged, this);
    this.#filesChanged();
  }

  #filesChanged(): void {
    this.#setFiles(this.#workspaceDiff?.modifiedUISourceCodes() ?? []);
    this.requestUpdate();
  }

  /**
   * Touches only the differences: going from files a and b to b and c unsubscribes a, subscribes c
   * and leaves b alone, so no file is subscribed twice.
   */
  #setFiles(files: readonly UISourceCode[]): void {
    for (const file of this.#files.filter(file => !files.includes(file))) {
      this.#workspaceDiff?.unsubscribeFromDiffChange(file, this.requestUpdate, this);
    }
    for (const file of files.filter(file => !this.#files.includes(file))) {
      this.#workspaceDiff?.subscribeToDiffChange(file, this.requestUpdate, this);
    }
    this.#files = [...files];
  }

  override async performUpdate(): Promise<void> {
    // The diffs are requested side by side. A file without a result gets an empty diff and is
    // dropped below; if one request fails, nothing is rendered in this pass.
    const diffs = await Promise.all(
      this.#files.map(async file => ({
        file,
        name: nameOf(file),
        diff: (await this.#workspaceDiff?.requestDiff(file))?.diff ?? [],
      })),
    );
    // With the file as key, its DOM moves along when the order changes, so a section that the user
    // has closed stays closed for the same file.
    const sections = Directives.repeat(
      diffs.filter(({diff}) => diff.length).sort((a, b) => compare(a.name, b.name)),
      ({file}) => file,
      ({file, name, diff}) => this.#renderFile(file, name, diff),
    );
    render(html`<div class="combined-diff-view">${sections}</div>`, this.contentElement);
  }

  /**
   * The `open` attribute is a fixed part of the template, so it applies when the section is
   * created and later renders don't reopen it.
   */
  #renderFile(file: UISourceCode, name: string, diff: LineDiff): TemplateResult {
    const copyButton = {
      variant: 'icon',
      size: 'SMALL',
      iconName: 'copy',
      title: i18nString(UIStrings.copy),
      jslogContext: 'combined-diff-view.copy',
    };
    return html`<details open>
      <summary>
        <rorezuvu-icon class="drop-down-icon" name="arrow-drop-down"></rorezuvu-icon>
        ${PanelUtils.getIconForSourceFile(file, {width: 18, height: 18})}
        <button class="file-name-link" @click=${() => void reveal(file)}>${name}</button>
        ${
          this.#copied.has(file)
            ? html`<span class="copied">${i18nString(UIStrings.copied)}</span>`
            : html`<rorezuvu-button .data=${copyButton} @click=${(event: Event) => this.#copy(event, file)}></rorezuvu-button>`
        }
      </summary>
      <rorezuvu-diff-view .data=${{diff, mimeType: file.mimeType()}}></rorezuvu-diff-view>
    </details>`;
  }

  /** Copies the whole text of the file, not its diff. */
  #copy(event: Event, file: UISourceCode): void {
    // The button is inside the summary, where a click would otherwise also open or close the
    // section.
    event.preventDefault();
    const content = file.workingCopyContentData();
    // Content that isn't text leaves both the clipboard and the button as they were.
    if (!content.isTextContent) {
      return;
    }
    void InspectorFrontendHostInstance.copyText(content.text);
    this.#copied.add(file);
    this.requestUpdate();
    setTimeout(() => {
      this.#copied.delete(file);
      this.requestUpdate();
    }, COPIED_NOTICE_TIME);
  }
}

/** A file that is bound to a workspace file is named by that file's path. */
function nameOf(file: UISourceCode): string {
  // With a bound file in a project displayed as "app" and the relative path "src", "a.ts", the
  // name is "app/src/a.ts", or "*app/src/a.ts" while the file is dirty. The star is part of the
  // name that `performUpdate` sorts by. Without a bound file, the file's own full display name is
  // used.
  const own = PersistenceImpl.instance().fileSystem(file);
  const path = own && [own.project().displayName(), ...FileSystemWorkspaceBinding.relativePath(own)].join('/');
  return (file.isDirty() ? '*' : '') + (path ? ParsedURL.encodedPathToRawPathString(path) : file.fullDisplayName());
}
