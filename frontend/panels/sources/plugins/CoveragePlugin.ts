/*
 * Turns the coverage recorded for one file into a percentage on a toolbar button and a colour
 * beside the lines whose use is known. Events of the coverage model refresh the button at once,
 * while the gutter is redrawn through a throttler, since that takes a query for all lines. The
 * query is asynchronous, so its answer is used only if the editor and its document are still the
 * same. The editor is stored by editorInitialized and cleared by dispose, and without it no gutter
 * is drawn.
 */
import {type Extension, RangeSet} from '@codemirror/state';
import {EditorView, GutterMarker} from '@codemirror/view';
import {Throttler} from '#core/common/async/Throttler.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {defineFormatter} from '#core/i18n/NumberFormatter.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {type CoverageDecorationManager, decoratorType} from '#panels/coverage/CoverageDecorationManager.ts';
import {CoverageModel} from '#panels/coverage/CoverageModel.ts';
import type {CoverageView} from '#panels/coverage/CoverageView.ts';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {getRegisteredViewExtensions} from '#ui/legacy/views/ViewRegistration.ts';
import {MarkerGutter} from './MarkerGutter.ts';
import {Plugin, type PluginHost} from './Plugin.ts';

const UIStrings = {
  clickToShowCoverage: 'Show the Coverage panel',
  showDetails: 'Show details',
  /** @example {45.7%} PH1 */
  coverageS: 'Coverage: {PH1}',
  coverageNa: 'Coverage: n/a',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/plugins/CoveragePlugin', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const VIEW_ID = 'coverage';
/**
 * Takes a fraction, as the percent style multiplies by 100: 0.4567 is shown as 45.7%.
 */
const percentage = defineFormatter({style: 'percent', maximumFractionDigits: 1});

/**
 * Has no content of its own: CodeMirror puts elementClass on the line's gutter element, and the
 * theme below colours it. One shared instance for each state is enough, as a marker holds nothing
 * specific to a line.
 */
class UsageMarker extends GutterMarker {
  constructor(elementClass: string) {
    super();
    this.elementClass = elementClass;
  }
}
const USED = new UsageMarker('cm-coverageUsed');
const UNUSED = new UsageMarker('cm-coverageUnused');

const theme = EditorView.baseTheme({
  '.cm-coverageGutter': {width: '5px', marginLeft: '3px', cursor: 'pointer', forcedColorAdjust: 'none'},
  '.cm-coverageUnused': {backgroundColor: 'var(--sys-color-error-bright)'},
  '.cm-coverageUsed': {backgroundColor: 'var(--sys-color-neutral-outline)'},
});

/** Tells how much of the file was used, and marks its used and unused lines, on pages that can record coverage. */
export class CoveragePlugin extends Plugin {
  readonly #host: PluginHost;
  readonly #button = new ToolbarButton('', undefined, undefined, 'debugger.show-coverage');
  readonly #gutter = new MarkerGutter(
    {class: 'cm-coverageGutter', domEventHandlers: {click: () => this.#showInDrawer()}},
    theme,
  );
  /**
   * Null if there is no primary page target or no model for it. The button then stays at its n/a
   * text and no events arrive.
   */
  readonly #model: CoverageModel | null;
  readonly #listeners: EventDescriptor[];
  readonly #gutterThrottler = new Throttler(500);
  #editor: TextEditor | null = null;
  /** The used size that the gutter shows. A recording reports changes of any file. */
  #markedSize: number | undefined;

  constructor(uiSourceCode: UISourceCode, host: PluginHost) {
    super(uiSourceCode);
    this.#host = host;
    this.#button.setSecondary();
    this.#button.addEventListener('Click', () => void ViewManager.instance().showView(VIEW_ID));
    const target = TargetManager.instance().primaryPageTarget();
    const model = target && CoverageModel.forTarget(target);
    this.#model = model;
    const events = ['CoverageUpdated', 'CoverageReset', 'SourceMapResolved'] as const;
    this.#listeners = model ? events.map(event => model.addEventListener(event, () => this.#coverageChanged())) : [];
    this.#updateButton();
  }

  static override accepts(uiSourceCode: UISourceCode): boolean {
    return (
      uiSourceCode.contentType().isDocumentOrScriptOrStyleSheet() &&
      getRegisteredViewExtensions().some(view => view.viewId() === VIEW_ID)
    );
  }

  #coverage() {
    return this.#model?.getCoverageForUrl(this.uiSourceCode.url());
  }

  /**
   * The gutter is redrawn only if this file's used size differs from the one marked last, say 1200
   * after 1000. With no coverage before and after, both sides are undefined and nothing is
   * scheduled.
   */
  #coverageChanged(): void {
    this.#updateButton();
    if (this.#coverage()?.usedSize() !== this.#markedSize) {
      this.#scheduleGutter();
    }
  }

  #updateButton(): void {
    const coverage = this.#coverage();
    this.#button.setTitle(i18nString(coverage ? UIStrings.showDetails : UIStrings.clickToShowCoverage));
    this.#button.setText(
      coverage
        ? i18nString(UIStrings.coverageS, {PH1: percentage.format(coverage.usedPercentage())})
        : i18nString(UIStrings.coverageNa),
    );
  }

  #showInDrawer(): boolean {
    const views = ViewManager.instance();
    // The view has to be shown first, as the item is selected in its widget. A trailing :formatted
    // is cut from the URL, so a.js:formatted selects the item of a.js.
    void views.showView(VIEW_ID).then(async () => {
      const view = (await views.view(VIEW_ID).widget()) as CoverageView;
      view.selectCoverageItemByUrl(this.uiSourceCode.url().replace(/:formatted$/, ''));
    });
    // Tells CodeMirror that the click is handled, without waiting for the view.
    return true;
  }

  override rightToolbarItems(): ToolbarItem[] {
    return [this.#button];
  }

  override editorExtension(): Extension {
    return this.#gutter.extension();
  }

  override editorInitialized(editor: TextEditor): void {
    this.#editor = editor;
    this.#scheduleGutter();
  }

  override decorationChanged(type: string): void {
    if (type === decoratorType) {
      this.#scheduleGutter();
    }
  }

  #scheduleGutter(): void {
    void this.#gutterThrottler.schedule(() => this.#updateGutter());
  }

  async #updateGutter(): Promise<void> {
    const editor = this.#editor;
    if (!editor) {
      return;
    }
    // Taken before the await, so a size that changes while the query runs differs from it and
    // schedules another update.
    this.#markedSize = this.#coverage()?.usedSize();
    const manager = this.uiSourceCode.getDecorationData(decoratorType) as CoverageDecorationManager | undefined;
    if (!manager) {
      this.#gutter.show(editor, RangeSet.empty);
      return;
    }
    const {doc} = editor.state;
    // The host converts the editor's places, so a pretty-printed line is looked up where its text
    // stands in the file. A range has the same index as its line, and the answer is read by that
    // index below.
    const ranges = [...doc.iterLines()].map((text, line) => {
      const start = this.#host.editorLocationToUILocation(line, 0);
      const end = this.#host.editorLocationToUILocation(line, text.length);
      return new TextRange(start.lineNumber, start.columnNumber ?? 0, end.lineNumber, end.columnNumber ?? 0);
    });
    const usage = await manager.usageByLine(this.uiSourceCode, ranges);
    // The marker offsets belong to the document that was queried. After an edit during the await,
    // they could fall on a wrong line or past the end.
    if (editor === this.#editor && doc === editor.state.doc) {
      const markers = usage.flatMap((isUsed, line) =>
        isUsed === undefined ? [] : (isUsed ? USED : UNUSED).range(doc.line(line + 1).from),
      );
      this.#gutter.show(editor, RangeSet.of(markers));
    }
  }

  override dispose(): void {
    // Stops a scheduled update at its first check, and one that is waiting for usage at the
    // comparison after the await.
    this.#editor = null;
    removeEventListeners(this.#listeners);
  }
}
