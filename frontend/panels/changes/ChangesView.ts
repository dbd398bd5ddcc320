/*
 * Shows the list of modified files beside the diff of the selected one, with a toolbar to revert
 * or copy. A selection change moves the diff subscription to the new file, and both that and a
 * change of the diff lead to refreshDiff(), which requests the diff and draws either it or an
 * empty state. Depending on the host configuration, one combined view of all files replaces the
 * single diff. While visible the view is a context flavor, through which the action delegate
 * reaches it.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {type LineDiff, Operation} from '#models/text_utils/TextDiff.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {workspaceDiff} from '#models/workspace_diff/WorkspaceDiff.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import {DiffView} from '#ui/components/diff_view/DiffView.ts';
import type {ActionDelegate as Delegate} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ChangesSidebar} from './ChangesSidebar.ts';
import {CombinedDiffView} from './CombinedDiffView.ts';
import styles from './changesView.css?inline';

const UIStrings = {
  noChanges: 'No changes yet',
  changesViewDescription: 'On this page you can track code changes made within RorEzuvu.',
  noTextualDiff: 'No textual diff available',
  binaryDataDescription: "The changes tab doesn't show binary data changes",
  sInsertions: '{n, plural, =1 {# insertion (+)} other {# insertions (+)}}',
  sDeletions: '{n, plural, =1 {# deletion (-)} other {# deletions (-)}}',
  copy: 'Copy',
} as const;
const str_ = i18n.registerUIStrings('panels/changes/ChangesView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The files that were changed in the inspector, and how. */
export class ChangesView extends VBox {
  readonly #workspaceDiff = workspaceDiff();
  readonly #sidebar = new ChangesSidebar(this.#workspaceDiff);
  readonly #emptyState = new EmptyWidget('', '');
  readonly #learnMore = this.#emptyState.appendLink(documentationAddress('changes'));
  readonly #diffContainer: HTMLElement;
  readonly #toolbar: Toolbar;
  readonly #stats = new ToolbarText();
  /** Null when all files are shown together. */
  readonly #diffView = hostConfig.rorEzuvuQuenfold?.patching ? null : new DiffView();
  /**
   * The selected file, and the one whose diff changes are subscribed to. Both are changed together
   * in #selectionChanged().
   */
  #file: UISourceCode | null = null;
  /** Converts a line of the diff, which is pretty-printed, to the line in the file. */
  #originalLineOf = (line: number): number => line;
  /**
   * Number of the latest refresh. An answer that belongs to an earlier number is out of date and
   * gets dropped.
   */
  #requests = 0;

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('changes').track({resize: true})}`);
    const main = new VBox();
    main.registerRequiredCSS(styles);
    const split = new SplitWidget(true, false);
    split.setMainWidget(main);
    split.setSidebarWidget(this.#sidebar);
    split.show(this.contentElement);

    this.#emptyState.show(main.element);
    this.#diffContainer = main.element.createChild('div', 'diff-container');
    ARIAUtils.markAsTabpanel(this.#diffContainer);
    this.#toolbar = main.element.createChild('rorezuvu-toolbar', 'changes-toolbar');
    this.#toolbar.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    this.#toolbar.appendToolbarItem(Toolbar.createActionButton('changes.revert'));
    // Only the single diff has clickable lines, statistics and a copy button. The combined view
    // gets the workspace diff itself and is not fed by #showDiff().
    if (this.#diffView) {
      this.#diffContainer.append(this.#diffView);
      this.#diffView.addEventListener('click', event => this.#onClick(event));
      this.#toolbar.appendToolbarItem(this.#stats);
      this.#toolbar.appendSeparator();
      this.#toolbar.appendToolbarItem(
        Toolbar.createActionButton('changes.copy', {label: () => i18nString(UIStrings.copy)}),
      );
    } else {
      const combined = new CombinedDiffView();
      combined.workspaceDiff = this.#workspaceDiff;
      combined.show(this.#diffContainer);
    }

    // Draws the empty state up front. With no modified files the call to #selectionChanged() below
    // finds null equal to null and returns before any refresh.
    this.#showDiff(null);
    this.#sidebar.addEventListener('SelectedUISourceCodeChanged', this.#selectionChanged, this);
    // The sidebar selected its first row in its own constructor, before the listener was attached,
    // so that selection has to be fetched here.
    this.#selectionChanged();
  }

  override wasShown(): void {
    Context.instance().setFlavor(ChangesView, this);
    super.wasShown();
    // Catches up on changes that arrived while the view was hidden, when refreshDiff() returns
    // without drawing.
    void this.refreshDiff();
  }

  override willHide(): void {
    super.willHide();
    Context.instance().setFlavor(ChangesView, null);
  }

  #selectionChanged(): void {
    const file = this.#sidebar.selectedUISourceCode();
    const isStyleSheet = file?.contentType() === resourceTypes.Stylesheet;
    // Stands before the early return so that the button is also set on the first call, when there
    // may be no file at all. Copying works on CSS declarations, hence style sheets only.
    ActionRegistry.instance().getAction('changes.copy').setEnabled(isStyleSheet);
    if (file === this.#file) {
      return;
    }
    if (this.#file) {
      // Must name the same method and receiver as the subscription below, or the old file would
      // keep triggering refreshes.
      this.#workspaceDiff.unsubscribeFromDiffChange(this.#file, this.refreshDiff, this);
    }
    this.#file = file;
    if (file) {
      this.#workspaceDiff.subscribeToDiffChange(file, this.refreshDiff, this);
    }
    void this.refreshDiff();
  }

  revert(): void {
    if (this.#file) {
      void this.#workspaceDiff.revertToOriginal(this.#file);
    }
  }

  /** Copies the changed declarations of a style sheet. */
  async copy(): Promise<void> {
    // Requests the diff anew instead of reusing the one on screen. A diff with a single entry,
    // such as one unchanged block, copies nothing.
    const diff = this.#file && (await this.#workspaceDiff.requestDiff(this.#file))?.diff;
    if (diff && diff.length > 1) {
      await InspectorFrontendHostInstance.copyText(await PanelUtils.formatCSSChangesFromDiff(diff));
    }
  }

  async refreshDiff(): Promise<void> {
    // Counted before any return, so that every call makes the pending ones stale. If file A is
    // request 1 and the user moves on to B, request 2, a late answer for A compares 1 with 2 and
    // is ignored. Switching to a binary file cancels A's answer in the same way.
    const request = ++this.#requests;
    const file = this.#file;
    if (!this.isShowing()) {
      return;
    }
    if (file && !file.contentType().isTextType()) {
      this.#showEmptyState(UIStrings.noTextualDiff, UIStrings.binaryDataDescription, false);
      return;
    }
    // Without a file the response is null, which #showDiff() turns into the empty state.
    const response = file && (await this.#workspaceDiff.requestDiff(file));
    if (request === this.#requests) {
      const mapping = response?.formattedCurrentMapping;
      // Replaced together with the diff it belongs to, so that a click is converted with the
      // mapping of the text on screen. Without a mapping the line number stays as it is.
      this.#originalLineOf = line => mapping?.formattedToOriginal(line, 0)[0] ?? line;
      this.#showDiff(response?.diff ?? null);
    }
  }

  #showDiff(diff: LineDiff | null): void {
    // An empty diff also ends here, since every() is true for an empty array.
    if (!diff || diff.every(([operation]) => operation === Operation.Equal)) {
      this.#showEmptyState(UIStrings.noChanges, UIStrings.changesViewDescription, true);
      return;
    }
    // Adds up lines, not entries: one insert entry with two lines and one delete entry with one
    // line give 2 insertions and 1 deletion.
    const count = (wanted: Operation) =>
      diff.reduce((sum, [operation, lines]) => sum + (operation === wanted ? lines.length : 0), 0);
    const insertions = i18nString(UIStrings.sInsertions, {n: count(Operation.Insert)});
    const deletions = i18nString(UIStrings.sDeletions, {n: count(Operation.Delete)});
    this.#stats.setText(`${insertions}, ${deletions}`);
    this.#toolbar.setEnabled(true);
    this.#emptyState.hideWidget();
    this.#diffContainer.classList.remove('hidden');
    if (this.#diffView) {
      this.#diffView.data = {diff, mimeType: this.#file?.mimeType() ?? ''};
    }
  }

  /**
   * Takes the untranslated texts from UIStrings and localizes them here. It undoes what
   * #showDiff() sets up: the statistics are emptied, the toolbar is disabled and the diff is
   * hidden.
   */
  #showEmptyState(header: string, text: string, hasLink: boolean): void {
    this.#stats.setText('');
    this.#toolbar.setEnabled(false);
    this.#diffContainer.classList.add('hidden');
    this.#emptyState.header = i18nString(header);
    this.#emptyState.text = i18nString(text);
    this.#learnMore.classList.toggle('hidden', !hasLink);
    this.#emptyState.showWidget();
  }

  /** Opens the clicked line. Deleted lines have no place in the file, and selecting text leads nowhere. */
  #onClick(event: MouseEvent): void {
    // The composed path reaches into the shadow tree of the diff view, where the target seen from
    // outside would be just the host element.
    const row = event.composedPath().find(node => node instanceof HTMLElement && node.matches('.diff-line-content'));
    // A click outside a line gives NaN and an empty line number gives 0, and both fail the test
    // below. A line shown as 12 becomes 11, since the mapping and the location count from zero,
    // and is then converted to the line in the file.
    const lineNumber = Number((row as HTMLElement | undefined)?.dataset.lineNumber);
    if (this.#file && lineNumber && !getSelection()?.toString()) {
      void reveal(this.#file.uiLocation(this.#originalLineOf(lineNumber - 1), 0));
      event.consume(true);
    }
  }
}

/**
 * Serves both toolbar actions: changes.revert reverts, and any other id copies. When no changes
 * view is showing it does nothing and returns false.
 */
export class ActionDelegate implements Delegate {
  handleAction(context: Context, actionId: string): boolean {
    const view = context.flavor(ChangesView);
    if (actionId === 'changes.revert') {
      view?.revert();
    } else {
      void view?.copy();
    }
    return view !== null;
  }
}
