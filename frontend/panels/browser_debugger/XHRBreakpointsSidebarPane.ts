/*
 * Shows the XHR/fetch breakpoints of the DOM debugger manager as a list of checkable rows that can
 * be added, edited, toggled and removed. The manager owns the breakpoints: a user action changes
 * them there first, and #showBreakpoints() then copies its keys into the list. Adding and editing
 * share one inline editor, which differs only in its place, its caption and what it commits. When
 * the debugger pauses, flavorChanged() marks the row whose text was hit. The empty string is a
 * real breakpoint throughout, so absence is expressed by null or undefined and tested explicitly.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {compare} from '#core/platform/StringUtilities.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {DOMDebuggerManager} from '#core/sdk/dom_debugger/DOMDebuggerManager.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Config, InplaceEditor} from '#ui/legacy/editing/InplaceEditor.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {BreakpointListPane} from './BreakpointListPane.ts';

const UIStrings = {
  xhrfetchBreakpoints: 'XHR/fetch Breakpoints',
  noBreakpoints: 'No breakpoints',
  addXhrfetchBreakpoint: 'Add XHR/fetch breakpoint',
  addBreakpoint: 'Add breakpoint',
  breakWhenUrlContains: 'Break when URL contains:',
  urlBreakpoint: 'URL Breakpoint',
  urlContainsS: 'URL contains "{PH1}"',
  anyXhrOrFetch: 'Any XHR or fetch',
  breakpointHit: 'breakpoint hit',
  removeAllBreakpoints: 'Remove all breakpoints',
  removeBreakpoint: 'Remove breakpoint',
} as const;
const str_ = i18n.registerUIStrings('panels/browser_debugger/XHRBreakpointsSidebarPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const VIEW_ID = 'sources.xhr-breakpoints';
const ADD_CONTEXT = 'sources.add-xhr-fetch-breakpoint';

let instance: XHRBreakpointsSidebarPane | undefined;

/** Pauses when the URL of a request contains one of these texts. The empty text matches every request. */
export class XHRBreakpointsSidebarPane extends BreakpointListPane<string> {
  readonly #manager = DOMDebuggerManager.instance();
  readonly #addButton = new ToolbarButton(i18nString(UIStrings.addXhrfetchBreakpoint), 'plus', undefined, ADD_CONTEXT);
  /**
   * The text of the breakpoint that caused the current pause, or null when there is none. An empty
   * string means that the breakpoint for any request was hit.
   */
  #hitURL: string | null = null;

  private constructor() {
    super(i18nString(UIStrings.xhrfetchBreakpoints));
    this.contentElement.setAttribute('jslog', `${VisualLogging.section('source.xhr-breakpoints')}`);
    this.placeholder.createChild('div', 'gray-info-message').textContent = i18nString(UIStrings.noBreakpoints);
    this.placeholder.addEventListener('contextmenu', event => this.#showMenu(event));
    this.#addButton.setSize('SMALL');
    this.#addButton.addEventListener('Click', () => void this.#startAdding());
    this.#showBreakpoints();
    // Picks up a pause that began before the pane was created. It comes after the list is filled,
    // because flavorChanged() looks the hit up among the items.
    this.flavorChanged();
  }

  /**
   * The constructor is private, so whoever asks gets the same pane, whether to show it or to tell
   * it about a pause.
   */
  static instance(): XHRBreakpointsSidebarPane {
    instance ??= new XHRBreakpointsSidebarPane();
    return instance;
  }

  toolbarItems(): ToolbarItem[] {
    return [this.#addButton];
  }

  flavorChanged(): void {
    const details = Context.instance().flavor(DebuggerPausedDetails);
    const previous = this.#hitURL;
    // The ?? operator keeps an empty breakpointURL, where || would turn it into null and lose the
    // hit on any request.
    this.#hitURL = details?.reason === 'XHR' ? ((details.auxData?.breakpointURL as string | undefined) ?? null) : null;
    // Both rows are refreshed, the previous one to lose its mark and the new one to gain it. This
    // has to follow the assignment, since createElementForItem() compares with #hitURL.
    this.refresh(previous);
    this.refresh(this.#hitURL);
    // The view is brought up only if the text is in the list.
    if (this.#hitURL !== null && this.items.indexOf(this.#hitURL) !== -1) {
      void ViewManager.instance().showView(VIEW_ID, false, true);
    }
  }

  /** Lists what the manager holds now. */
  #showBreakpoints(selected?: string): void {
    this.change(() => {
      this.items.replaceAll([...this.#manager.xhrBreakpoints().keys()].sort(compare));
      this.list.refreshAllItems();
      // A plain truth test would skip the empty string, which is a selectable item.
      if (selected !== undefined) {
        this.list.selectItem(selected);
      }
    });
  }

  createElementForItem(url: string): HTMLElement {
    const keydown = 'ArrowUp|ArrowDown|PageUp|PageDown|Enter|Space';
    const {row, entry} = this.createRow(`${VisualLogging.item().track({click: true, dblclick: true, keydown})}`);
    // The state is captured when the row is built. The handlers below use this copy, so after a
    // change the rows must be refreshed before the next toggle can go the other way.
    const enabled = this.#manager.xhrBreakpoints().get(url) ?? false;
    const title = url ? i18nString(UIStrings.urlContainsS, {PH1: url}) : i18nString(UIStrings.anyXhrOrFetch);
    ARIAUtils.setChecked(entry, enabled);
    ARIAUtils.setLabel(entry, title);
    if (url === this.#hitURL) {
      entry.classList.add('breakpoint-hit');
      ARIAUtils.setDescription(entry, i18nString(UIStrings.breakpointHit));
    }
    const checkbox = CheckboxLabel.create(undefined, enabled, undefined, undefined, true);
    checkbox.checkboxElement.tabIndex = -1;
    ARIAUtils.setHidden(checkbox, true);
    entry.append(checkbox);
    // Not the checkbox's own label: a double click, which starts an edit, would toggle the checkbox twice.
    const text = entry.createChild('span', 'breakpoint-text cursor-auto');
    text.textContent = title;

    const toggle = (): void => {
      this.#manager.toggleXHRBreakpoint(url, !enabled);
      this.#showBreakpoints(url);
    };
    checkbox.checkboxElement.addEventListener('click', toggle);
    // Clicks on the checkbox or the text bubble up to here with another target and are ignored.
    // The checkbox has its own listener, and the text only reacts to a double click.
    entry.addEventListener('click', event => event.target === entry && toggle());
    text.addEventListener('dblclick', () => this.#startEditing(url, row));
    entry.addEventListener('keydown', event => {
      if (event.key === ' ') {
        event.consume(true);
        toggle();
      } else if (event.key === 'Enter') {
        event.consume(true);
        this.#startEditing(url, row);
      }
    });
    entry.addEventListener('contextmenu', event => this.#showMenu(event, url));
    return row;
  }

  #showMenu(event: Event, url?: string): void {
    const menu = new ContextMenu(event);
    const section = menu.defaultSection();
    section.appendItem(i18nString(UIStrings.addBreakpoint), () => void this.#startAdding(), {
      jslogContext: ADD_CONTEXT,
    });
    // The placeholder's menu passes no url and offers only the add item. A row with an empty url
    // still gets the remove items.
    if (url !== undefined) {
      section.appendItem(i18nString(UIStrings.removeBreakpoint), () => this.#remove([url]), {
        jslogContext: 'sources.remove-xhr-fetch-breakpoint',
      });
      section.appendItem(i18nString(UIStrings.removeAllBreakpoints), () => this.#remove([...this.items]), {
        jslogContext: 'sources.remove-all-xhr-fetch-breakpoints',
      });
    }
    void menu.show();
  }

  #remove(urls: readonly string[]): void {
    for (const url of urls) {
      this.#manager.removeXHRBreakpoint(url);
    }
    this.#showBreakpoints();
  }

  async #startAdding(): Promise<void> {
    // The view is shown first, so that the editor opens in a visible pane. The placeholder is
    // hidden because its message would otherwise stand beside the editor.
    await ViewManager.instance().showView(VIEW_ID);
    this.placeholder.classList.add('hidden');
    this.#edit(this.list.element, '', i18nString(UIStrings.breakWhenUrlContains), url =>
      this.#manager.addXHRBreakpoint(url, true),
    );
  }

  #startEditing(oldURL: string, row: HTMLElement): void {
    row.classList.add('hidden');
    this.#edit(row, oldURL, '', url => {
      // The state is read before the removal, which would lose it: a disabled "api" edited to
      // "api/v2" stays disabled. Removing comes before adding, because if the text is left as
      // "api" the opposite order would delete the breakpoint just added.
      const enabled = this.#manager.xhrBreakpoints().get(oldURL) ?? true;
      this.#manager.removeXHRBreakpoint(oldURL);
      this.#manager.addXHRBreakpoint(url, enabled);
    });
  }

  #edit(before: HTMLElement, text: string, caption: string, commit: (url: string) => void): void {
    const editor = document.createElement('div');
    editor.className = 'breakpoint-condition';
    editor.textContent = caption;
    editor.setAttribute('jslog', `${VisualLogging.value('condition').track({change: true})}`);
    const field = editor.createChild('div', 'breakpoint-condition-input');
    field.textContent = text;
    ARIAUtils.setLabel(field, i18nString(UIStrings.urlBreakpoint));
    before.before(editor);
    // Called with a text it commits, and an empty text counts too. Called without one it commits
    // nothing, and the refreshed list takes the place of the row hidden for editing. The commit
    // precedes the refresh so that the new text is already among the manager's keys when it is
    // selected.
    const finish = (url?: string): void => {
      editor.remove();
      if (url !== undefined) {
        commit(url);
      }
      this.#showBreakpoints(url);
      this.focus();
    };
    InplaceEditor.startEditing(
      field,
      new Config(
        (_, url) => finish(url),
        () => finish(),
      ),
    );
  }
}
