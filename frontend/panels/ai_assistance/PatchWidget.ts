/*
 * Shows the CSS changes collected in a chat, has a PatchAgent write them into the page's source
 * files, and lets the user discard, save or export the result. A single state value drives it all:
 * handlers change it through `#setState`, which requests a render, and the render methods pick
 * header, body and buttons from it. Applying must come first, since discarding relies on the agent
 * of that run and on the changes it stashed in the change manager. The edited files are not held
 * here; the diff, the save and the export each read them from the shared workspace diff.
 */
import {VureClient} from '#core/host/VureClient.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {PatchAgent} from '#models/ai_assistance/agents/PatchAgent.ts';
import type {ChangeManager} from '#models/ai_assistance/ChangeManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {workspaceDiff} from '#models/workspace_diff/WorkspaceDiff.ts';
import {CombinedDiffView} from '#panels/changes/CombinedDiffView.ts';
import {AI_OPERATOR, AiPages, isLoggingForbidden} from '#panels/common/aiService.ts';
import {openDataInNewTab} from '#panels/common/openDataInNewTab.ts';
import '#ui/components/buttons/Button.ts';
import linkStyles from '#ui/components/helpers/link.css?inline';
import '#ui/components/icon_button/Icon.ts';
import '#ui/components/markdown_view/CodeBlock.ts';
import '#ui/components/spinners/Spinner.ts';
import '#ui/components/tooltips/Tooltip.ts';
import {Widget, widgetConfig} from '#ui/legacy/widget/Widget.ts';
import '#ui/legacy/controls/XLink.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {showAiSettings} from './components/renderChatStates.ts';
import {changedFiles, exportPatchFile} from './exportPatchFile.ts';
import styles from './patchWidget.css?inline';

/**
 * The constant and the type below share one name, so callers can write
 * `PatchSuggestionState.ERROR` as a value and use the same import as a type.
 */
export const PatchSuggestionState = Object.freeze({
  INITIAL: 'initial',
  LOADING: 'loading',
  /** Files were changed in the workspace, but not saved. */
  SUCCESS: 'success',
  ERROR: 'error',
  EXPORTED_AS_PATCH: 'exportedAsPatch',
  SAVED_TO_WORKSPACE: 'savedToWorkspace',
} as const);
export type PatchSuggestionState = (typeof PatchSuggestionState)[keyof typeof PatchSuggestionState];

// The assistant works in English only.
const VIEW_DATA = `View data sent to ${AI_OPERATOR}`;
const WHAT_IS_SENT = `The source code of the inspected page and its assets, and any data the inspected page can access is sent to ${AI_OPERATOR} to generate code suggestions.`;
/**
 * Typed as a full record, so a new state does not compile until it has a header. `loading` and
 * `error` keep the header of `initial`, because in those states the changes still exist only as
 * unsaved rules; the body and footer show the difference.
 */
const HEADERS: Record<PatchSuggestionState, [iconName: string, text: string]> = {
  initial: ['pen-spark', 'Unsaved changes'],
  loading: ['pen-spark', 'Unsaved changes'],
  error: ['pen-spark', 'Unsaved changes'],
  success: ['difference', 'File changes in page'],
  exportedAsPatch: ['check-circle', 'Changes exported as patch file'],
  savedToWorkspace: ['check-circle', 'Changes saved to workspace'],
};

type Content = TemplateResult | typeof nothing;

interface TestWindow {
  aiAssistanceTestPatchPrompt?: (changeSummary: string) => Promise<{response: unknown; processedFiles: string[]}>;
}

/** Applies the style changes of a chat to the page's source files. */
export class PatchWidget extends Widget {
  /** The changes as rules. */
  changeSummary = '';
  /**
   * Optional: without it patching still works, but no changes are stashed, restored or dropped.
   */
  changeManager?: ChangeManager;
  readonly #vureClient: VureClient;
  /**
   * Read once, when the widget is created. It only decides whether the tooltip adds the sentence
   * about model improvement; `#runAgent` turns server-side logging off in either case.
   */
  readonly #isLoggingForbidden = isLoggingForbidden();
  #state: PatchSuggestionState = PatchSuggestionState.INITIAL;
  /**
   * Replaced at the start of each run, because an aborted signal stays aborted and would cancel
   * the next run as well.
   */
  #abortController = new AbortController();
  /**
   * Plain text listing the files of the last run, opened in a new tab by the sources link. While
   * it is undefined, the link is left out.
   */
  #sources?: string;
  /** The last agent that ran. It can revert its changes. */
  #agent?: PatchAgent;

  constructor(element?: HTMLElement, {vureClient = new VureClient()}: {vureClient?: VureClient} = {}) {
    super(true, false, element);
    this.registerRequiredCSS(linkStyles, styles);
    this.#vureClient = vureClient;
    // Queues the first render. The public fields are plain, so assigning `changeSummary` later
    // does not render by itself; whoever sets it has to request an update.
    this.requestUpdate();
  }

  override wasShown(): void {
    super.wasShown();
    if (isPatchingEnabled()) {
      // Lets a test run the agent with its own prompt. This skips `#setState`, so the box does not
      // react, but the run still replaces `#agent` and `#abortController`.
      (window as TestWindow).aiAssistanceTestPatchPrompt = async changeSummary => {
        const {responses, processedFiles} = await this.#runAgent(changeSummary);
        return {response: responses.at(-1), processedFiles};
      };
    }
  }

  #setState(state: PatchSuggestionState): void {
    this.#state = state;
    this.requestUpdate();
  }

  /**
   * Stores the controller and the agent in fields before starting, so that Cancel can abort the
   * run while it is pending and `#discard` can revert it long after it has ended.
   */
  #runAgent(changeSummary: string): ReturnType<PatchAgent['applyChanges']> {
    this.#abortController = new AbortController();
    this.#agent = new PatchAgent({vureClient: this.#vureClient, serverSideLoggingEnabled: false});
    return this.#agent.applyChanges(changeSummary, {signal: this.#abortController.signal});
  }

  readonly #apply = async (): Promise<void> => {
    if (!isPatchingEnabled()) {
      return;
    }
    // Checked before the state becomes LOADING, so a missing summary does not leave the spinner on
    // screen.
    if (!this.changeSummary) {
      throw new Error('Change summary does not exist');
    }
    this.#setState(PatchSuggestionState.LOADING);
    const {responses, processedFiles} = await this.#runAgent(this.changeSummary);
    // For processed files `a.css` and `b.css` this gives four lines: the two fixed ones, then `*
    // a.css` and `* b.css`. It is set before the outcome is known, because the error box links to
    // it too.
    this.#sources = ['Filenames in page.', 'Files:', ...processedFiles.map(name => `* ${name}`)].join('\n');
    const response = responses.at(-1);
    // Only the last response counts; earlier ones are steps on the way. If there are no responses
    // at all, `response` is undefined and the run is handled as an error.
    if (response?.type === 'answer') {
      // Awaited before SUCCESS is shown, so that the Discard and Save buttons appear only once
      // there is a stash to pop or drop.
      await this.changeManager?.stashChanges();
      this.#setState(PatchSuggestionState.SUCCESS);
      return;
    }
    // Revert a partial patch.
    this.#agent?.project.revert();
    // Cancelling is the user's choice, so it leads back to INITIAL without an error message. Any
    // other ending shows the error box, whose footer again offers the apply button for another
    // try.
    const isAborted = response?.type === 'error' && response.error === 'abort';
    this.#setState(isAborted ? PatchSuggestionState.INITIAL : PatchSuggestionState.ERROR);
  };

  readonly #discard = (): void => {
    // Undoes both halves of a successful run: the agent's edits to the files go, and the stashed
    // style changes return to the change manager.
    this.#agent?.project.revert();
    this.#sources = undefined;
    void this.changeManager?.popStashedChanges();
    this.#setState(PatchSuggestionState.INITIAL);
  };

  /** Empty unless each changed file has its place in a folder. */
  #filesToSave(): UISourceCode[] {
    // `every` makes this all or nothing: with three changed files of which one has no binding, the
    // result is empty and the save button is not offered, so a patch is not saved in part. Without
    // changed files the list is empty as well.
    const files = changedFiles(workspaceDiff()).map(file => PersistenceImpl.instance().binding(file)?.fileSystem);
    return files.every(file => file !== undefined) ? files : [];
  }

  readonly #save = (): void => {
    // Computed again at the click rather than taken from the render, since the bindings may have
    // changed in between. The stash is dropped after the commits, as there is nothing left to
    // restore.
    for (const file of this.#filesToSave()) {
      file.commitWorkingCopy();
    }
    this.changeManager?.dropStashedChanges();
    this.#setState(PatchSuggestionState.SAVED_TO_WORKSPACE);
  };

  readonly #export = async (): Promise<void> => {
    // A falsy result leaves the state at SUCCESS, so the diff and its buttons stay available.
    if (await exportPatchFile(workspaceDiff())) {
      this.#setState(PatchSuggestionState.EXPORTED_AS_PATCH);
    }
  };

  // ---- Elements

  override performUpdate(): void {
    // An empty summary hides the box only in INITIAL. In later states the box has to stay, because
    // it shows the outcome of a run even if the summary has been emptied since.
    const isEmpty = !this.changeSummary && this.#state === PatchSuggestionState.INITIAL;
    render(isEmpty ? nothing : this.#renderBox(), this.contentElement);
  }

  #renderBox(): TemplateResult {
    const [iconName, text] = HEADERS[this.#state];
    const icon = html`<rorezuvu-icon name=${iconName}></rorezuvu-icon>`;
    // Both are end states: a bare header with nothing to expand and no buttons, so no handler here
    // leads out of them.
    if (
      this.#state === PatchSuggestionState.EXPORTED_AS_PATCH ||
      this.#state === PatchSuggestionState.SAVED_TO_WORKSPACE
    ) {
      return html`<div class="change-summary exported"><div class="header">${icon}<span>${text}</span></div></div>`;
    }
    return html`<details class="change-summary">
      <summary class="header">
        ${icon}<span>${text}</span><rorezuvu-icon class="arrow" name="chevron-down"></rorezuvu-icon>
      </summary>
      ${this.#renderBody()}
      <div class="footer">
        ${this.#state === PatchSuggestionState.SUCCESS ? this.#renderResultButtons() : this.#renderApplyButtons()}
      </div>
    </details>`;
  }

  #renderBody(): TemplateResult {
    if (this.#state === PatchSuggestionState.SUCCESS) {
      const config = widgetConfig(CombinedDiffView, {workspaceDiff: workspaceDiff()});
      return html`<rorezuvu-widget .widgetConfig=${config}></rorezuvu-widget>`;
    }
    return html`<rorezuvu-code-block .code=${this.changeSummary} .codeLang=${'css'} .displayNotice=${true}>
      </rorezuvu-code-block>
      ${
        this.#state === PatchSuggestionState.ERROR
          ? html`<div class="error-container">
              <rorezuvu-icon name="cross-circle-filled"></rorezuvu-icon>
              Changes couldn’t be applied to the page tree. ${this.#renderSourcesLink()}
            </div>`
          : nothing
      }`;
  }

  #renderSourcesLink(): Content {
    // The local copy keeps its narrowed type inside the click handler, and the handler opens the
    // text that belonged to this render.
    const sources = this.#sources;
    return sources
      ? html`<button class="link" role="link" title=${`${VIEW_DATA} (opens in a new tab)`}
          jslog=${VisualLogging.link('files-used-in-patching').track({click: true})}
          @click=${() => openDataInNewTab(sources, 'text/plain;charset=utf-8')}>${VIEW_DATA}</button>`
      : nothing;
  }

  #renderResultButtons(): TemplateResult {
    // The name becomes part of the logging context; `discard` is logged as `patch-widget.discard`.
    const button = (variant: 'outlined' | 'primary', name: string, text: string, onClick: () => void) =>
      html`<rorezuvu-button .data=${{variant, jslogContext: `patch-widget.${name}`}} @click=${onClick}
        >${text}</rorezuvu-button>`;
    return html`<div class="links">
        <x-link class="link" href=${AiPages.GENERATED_CODE}
          jslog=${VisualLogging.link('code-disclaimer').track({click: true})}>Use code snippets with caution</x-link>
        ${this.#renderSourcesLink()}
      </div>
      <div class="buttons">
        ${button('outlined', 'discard', 'Discard', this.#discard)}
        ${this.#filesToSave().length ? button('primary', 'save-to-workspace', 'Save to workspace', this.#save) : nothing}
        ${button('primary', 'export-patch-file', 'Export patch file', () => void this.#export())}
      </div>`;
  }

  #renderApplyButtons(): TemplateResult {
    const isLoading = this.#state === PatchSuggestionState.LOADING;
    const learnMore = (): void => {
      // Closes the tooltip that contains the link, so that it does not stay open over the
      // settings.
      this.contentElement.querySelector('rorezuvu-tooltip')?.hidePopover();
      showAiSettings();
    };
    return html`${
      isLoading
        ? html`<div class="loading"><rorezuvu-spinner></rorezuvu-spinner>Applying to page tree…</div>`
        : html`<rorezuvu-button .data=${{variant: 'outlined', jslogContext: 'apply-to-page-tree'}}
              @click=${() => void this.#apply()}>Apply to page tree</rorezuvu-button>`
    }
      <div class="buttons">
        ${
          isLoading
            ? html`<rorezuvu-button .data=${{variant: 'outlined', jslogContext: 'cancel'}}
                @click=${() => this.#abortController.abort()}>Cancel</rorezuvu-button>`
            : nothing
        }
        <rorezuvu-button aria-details="patch-info" aria-label="Information"
          .data=${{variant: 'icon', iconName: 'info', size: 'SMALL'}}></rorezuvu-button>
        <rorezuvu-tooltip id="patch-info" variant="rich">
          <div class="info-tooltip-container">
            ${WHAT_IS_SENT} ${
              this.#isLoggingForbidden ? `This data will not be used to improve ${AI_OPERATOR}’s AI models.` : nothing
            }
            <button class="link" role="link" jslog=${VisualLogging.link('open-ai-settings').track({click: true})}
              @click=${learnMore}>Learn more</button>
          </div>
        </rorezuvu-tooltip>
      </div>`;
  }
}

/**
 * Strict comparison, so a missing config section or flag counts as off. As a `const` it is not
 * usable until the module has been evaluated, which is fine for calls made from methods.
 */
const isPatchingEnabled = (): boolean => hostConfig.rorEzuvuQuenfold?.patching === true;
