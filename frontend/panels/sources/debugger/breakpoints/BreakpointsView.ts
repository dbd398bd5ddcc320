/*
 * Draws the sidebar's list of breakpoints as a custom element and passes what the user does there
 * to BreakpointsSidebarController. The controller's DataChanged event sets the data property,
 * which stores the data, works out folder hints for files of one name, and schedules a render
 * through RenderCoordinator. Checkboxes, row buttons and menus call the controller and do not edit
 * the breakpoint entries themselves. A group's expanded state differs, as it is also written into
 * the group object. The current keyboard row lives in the DOM alone, as the element with tabindex
 * 0.
 */
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {checkboxStyles} from '#ui/components/input/inputStyles.ts';
import {legacyWrapper, WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {ContextMenu, type ContextMenuSection} from '#ui/legacy/menus/ContextMenu.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {Directives, html, live, nothing, render, repeat, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {
  type BreakpointEntry,
  type BreakpointFileGroup,
  type BreakpointsPaneData,
  BreakpointsSidebarController,
} from './BreakpointsSidebarController.ts';
import {findNextNodeForKeyboardNavigation, focusStops, getDifferentiatingPathMap} from './BreakpointsViewUtils.ts';
import styles from './breakpointsView.css?inline';

const UIStrings = {
  pauseOnUncaughtExceptions: 'Pause on uncaught exceptions',
  pauseOnCaughtExceptions: 'Pause on caught exceptions',
  checked: 'checked',
  unchecked: 'unchecked',
  indeterminate: 'mixed',
  /** @example {checked} PH1 */
  breakpointHit: '{PH1} breakpoint hit',
  removeAllBreakpointsInFile: 'Remove all breakpoints in file',
  disableAllBreakpointsInFile: 'Disable all breakpoints in file',
  enableAllBreakpointsInFile: 'Enable all breakpoints in file',
  editCondition: 'Edit condition',
  editLogpoint: 'Edit logpoint',
  disableAllBreakpoints: 'Disable all breakpoints',
  enableAllBreakpoints: 'Enable all breakpoints',
  removeBreakpoint: 'Remove breakpoint',
  removeAllBreakpoints: 'Remove all breakpoints',
  removeOtherBreakpoints: 'Remove other breakpoints',
  revealLocation: 'Reveal location',
  /** @example {x < 3} PH1 */
  conditionCode: 'Condition: {PH1}',
  /** @example {'x is', x} PH1 */
  logpointCode: 'Logpoint: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/breakpoints/BreakpointsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const LONGEST_SNIPPET = 200;
/**
 * Holds keys of UIStrings, not translated text. The row template translates the word when it draws
 * and uses it as the row's accessible label.
 */
const STATUS_WORDS = {
  ENABLED: UIStrings.checked,
  DISABLED: UIStrings.unchecked,
  INDETERMINATE: UIStrings.indeterminate,
};

let instance: BreakpointsView | undefined;

/** The Breakpoints pane: when to pause on exceptions, and every breakpoint by file. One row at a time is a tab stop. */
export class BreakpointsView extends WrappableComponent {
  /**
   * Public because debuggerRegistrations takes the controller from the view and registers it as
   * the listener for pauses.
   */
  readonly controller = BreakpointsSidebarController.instance();
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Keyed by URL. A file whose name is unique in the list has no entry, and lit draws the
   * resulting undefined as empty text.
   */
  #differentiators = new Map<string, string>();
  /**
   * Stands in until the first DataChanged, so that an earlier render has something to draw.
   */
  #data: BreakpointsPaneData = {
    breakpointsActive: true,
    pauseOnUncaughtExceptions: false,
    pauseOnCaughtExceptions: false,
    groups: [],
  };

  constructor() {
    super();
    adoptStyles(this.#shadow, checkboxStyles, styles);
    // Listening on the shadow root and not on the host keeps event.target pointing at the inner
    // element, which stopOf needs to find the row.
    this.#shadow.addEventListener('keydown', event => this.#onKeyDown(event as KeyboardEvent));
    // The capture phase moves the focus before the handlers inside the row run, and so also for a
    // row button, which consumes its click.
    this.#shadow.addEventListener('click', event => this.#focus(stopOf(event)), true);
    this.controller.addEventListener('DataChanged', ({data}) => {
      this.data = data;
    });
    // Comes after the subscription above, so that the data this update produces is not missed.
    void this.controller.update();
  }

  static instance({forceNew = false} = {}): BreakpointsView {
    if (!instance || forceNew) {
      // The view registration hands out the component's wrapper, so the component has to be
      // created through legacyWrapper.
      instance = legacyWrapper(Widget, new BreakpointsView()).getComponent();
      instance.setAttribute('jslog', `${VisualLogging.section('sources.js-breakpoints')}`);
    }
    return instance;
  }

  set data(data: BreakpointsPaneData) {
    this.#data = data;
    // Must be computed before the render is scheduled, because the group template looks up its
    // hints in this map.
    this.#differentiators = getDifferentiatingPathMap(data.groups);
    void this.render();
  }

  /**
   * Moves of the tab stop survive a render, because the tabindex values in the templates are
   * static and lit does not write them again. When the row that held tabindex 0 is gone or hidden
   * in a closed group, the first stop, which is the checkbox for uncaught exceptions, takes over.
   */
  override async render(): Promise<void> {
    await RenderCoordinator.write('BreakpointsView render', () => {
      // Has to be read before rendering, since removing the focused row clears activeElement. It
      // keeps an update in the background from pulling the focus into this pane.
      const hadFocus = this.#shadow.activeElement !== null;
      render(this.#template(), this.#shadow, {host: this});
      const stops = focusStops(this.#shadow);
      if (!stops.some(({tabIndex}) => tabIndex === 0)) {
        this.#focus(stops[0], hadFocus);
      }
    });
  }

  // ---- Templates

  #template(): TemplateResult {
    const {pauseOnUncaughtExceptions: uncaught, pauseOnCaughtExceptions: caught, groups} = this.#data;
    // The live directive compares with the checkbox's present state and not with the last rendered
    // value. A click changes that state behind lit's back, so without live a render with the old
    // value would leave the box wrong. The inputs have tabindex -1 because the row around them is
    // the tab stop.
    return html`
      <div class="pause-on-uncaught-exceptions" role="checkbox" aria-checked=${uncaught} tabindex="0" data-first-pause>
        <label class="checkbox-label">
          <input type="checkbox" class="small" tabindex="-1" .checked=${live(uncaught)} 
            @change=${(event: Event) => this.controller.setPauseOnUncaughtExceptions(isChecked(event))}
            jslog=${VisualLogging.toggle('pause-uncaught').track({change: true})}>
          <span>${i18nString(UIStrings.pauseOnUncaughtExceptions)}</span>
        </label>
      </div>
      <div class="pause-on-caught-exceptions" role="checkbox" aria-checked=${caught} tabindex="-1" data-last-pause>
        <label class="checkbox-label">
          <input type="checkbox" class="small" tabindex="-1" data-pause-on-caught-checkbox .checked=${live(caught)}
            @change=${(event: Event) => this.controller.setPauseOnCaughtExceptions(isChecked(event))}
            jslog=${VisualLogging.toggle('pause-on-caught-exception').track({change: true})}>
          <span>${i18nString(UIStrings.pauseOnCaughtExceptions)}</span>
        </label>
      </div>
      <div role="tree">${repeat(
        groups,
        ({url}) => url,
        group => this.#groupTemplate(group),
      )}</div>`;
  }

  #groupTemplate(group: BreakpointFileGroup): TemplateResult {
    const {url, name, breakpointItems: entries} = group;
    // Runs for a click on the header and for the arrow keys alike, since both change the open
    // state of the details element. Storing the state in the group makes a later render of the
    // same data keep it.
    const onToggle = ({target}: Event) => {
      group.expanded = (target as HTMLDetailsElement).open;
      this.controller.expandedStateChanged(url, group.expanded);
    };
    const onCheck = (event: Event) => {
      userMetrics.actionTaken(Action.BreakpointsInFileCheckboxToggled);
      // The group's box is checked when at least one entry is enabled. With one enabled and one
      // disabled entry, a click therefore unchecks it, and only the enabled entry is sent to the
      // controller.
      this.#setEnabled(entries, isChecked(event));
    };
    const remove = () => this.#remove(entries, Action.BreakpointsInFileRemovedFromRemoveButton);
    // The entries are keyed by id and location, so a row's element, with its tabindex and focus,
    // follows the entry when others are added or removed before it.
    return html`
      <details class=${Directives.classMap({active: this.#data.breakpointsActive})} role="group" aria-label=${name}
        aria-description=${url} ?open=${live(group.expanded)} @toggle=${onToggle}>
        <summary tabindex="-1" @contextmenu=${(event: Event) => this.#showGroupMenu(event, group)}
          @click=${() => userMetrics.actionTaken(Action.BreakpointGroupExpandedStateChanged)}>
          <rorezuvu-icon class="group-arrow" name="arrow-drop-down"></rorezuvu-icon>
          <span class="group-icon-or-checkbox">
            <rorezuvu-icon name="file-script"></rorezuvu-icon>
            <input class="group-checkbox small" type="checkbox" aria-label="" tabindex="-1" @change=${onCheck}
              .checked=${live(entries.some(({status}) => status === 'ENABLED'))}
              jslog=${VisualLogging.toggle('breakpoint-group').track({change: true})}>
          </span>
          <span class="group-header-title" title=${url}>${name}<span
            class="group-header-differentiator">${this.#differentiators.get(url)}</span></span>
          ${rowButton('bin', i18nString(UIStrings.removeAllBreakpointsInFile), 'remove-breakpoint', remove)}
        </summary>
        ${repeat(
          entries,
          ({id, location}) => `${id} ${location}`,
          entry => this.#entryTemplate(entry, group),
        )}
      </details>`;
  }

  #entryTemplate(entry: BreakpointEntry, group: BreakpointFileGroup): TemplateResult {
    const {location, status, type, isHit, hoverText} = entry;
    const classes = {
      'breakpoint-item': true,
      hit: isHit,
      'conditional-breakpoint': type === 'CONDITIONAL_BREAKPOINT',
      logpoint: type === 'LOGPOINT',
    };
    // A row that is enabled and hit is labelled "checked breakpoint hit", and one that is not hit
    // just "checked".
    const word = i18nString(STATUS_WORDS[status]);
    // Used only when there is hover text. Types other than LOGPOINT share the condition wording.
    const code = type === 'LOGPOINT' ? UIStrings.logpointCode : UIStrings.conditionCode;
    // The context menu makes the same call with false, so the second argument tells the two ways
    // of editing apart.
    const edit = () => this.controller.breakpointEdited(entry, true);
    const remove = () => this.#remove([entry], Action.BreakpointRemovedFromRemoveButton);
    // An INDETERMINATE entry is drawn as unchecked and indeterminate together. The snippet loses
    // its indentation before it is cut, so that leading spaces do not use up the 200 characters.
    // In a group that is not editable the edit button is left out, while the context menu shows
    // its edit item disabled.
    return html`
      <div class=${Directives.classMap(classes)} role="treeitem" tabindex="-1"
        aria-label=${isHit ? i18nString(UIStrings.breakpointHit, {PH1: word}) : word}
        @contextmenu=${(event: Event) => this.#showEntryMenu(event, entry, group)}>
        <input type="checkbox" class="small" tabindex="-1" aria-label=${location}
          .checked=${live(status === 'ENABLED')} .indeterminate=${live(status === 'INDETERMINATE')}
          @change=${(event: Event) => this.controller.breakpointStateChanged(entry, isChecked(event))}
          jslog=${VisualLogging.toggle('breakpoint').track({change: true})}>
        <span class="code-snippet" title=${hoverText ? i18nString(code, {PH1: hoverText}) : nothing}
          @click=${() => this.controller.jumpToSource(entry)}
          jslog=${VisualLogging.action('sources.jump-to-breakpoint').track({click: true})}
          >${trimEndWithMaxLength(entry.codeSnippet.trimStart(), LONGEST_SNIPPET)}</span>
        ${group.editable ? rowButton('edit', editLabel(entry), 'edit-breakpoint', edit) : nothing}
        ${rowButton('bin', i18nString(UIStrings.removeBreakpoint), 'remove-breakpoint', remove)}
        <span class="location">${location}</span>
      </div>`;
  }

  // ---- Commands

  #allEntries(): BreakpointEntry[] {
    // Includes the entries of collapsed groups, so commands for all breakpoints reach rows that
    // are not visible.
    return this.#data.groups.flatMap(({breakpointItems}) => breakpointItems);
  }

  #setEnabled(entries: BreakpointEntry[], enabled: boolean): void {
    // Entries already in the wanted state are skipped. The filtered list is a new array, so the
    // loop does not depend on what the controller does to the group's own list.
    for (const entry of needingChange(entries, enabled)) {
      this.controller.breakpointStateChanged(entry, enabled);
    }
  }

  /**
   * The entries go to the controller in one call. Removing the others or all breakpoints passes no
   * usage, and then nothing is counted.
   */
  #remove(entries: BreakpointEntry[], usage?: number): void {
    // Compared with undefined and not tested for truth, so that an action with the number 0 would
    // still be counted.
    if (usage !== undefined) {
      userMetrics.actionTaken(usage);
    }
    this.controller.breakpointsRemoved(entries);
  }

  #showGroupMenu(event: Event, {breakpointItems: entries}: BreakpointFileGroup): void {
    const menu = new ContextMenu(event);
    const remove = () => this.#remove(entries, Action.BreakpointsInFileRemovedFromContextMenu);
    addItem(menu.defaultSection(), UIStrings.removeAllBreakpointsInFile, 'remove-file-breakpoints', remove);
    this.#addRemovalsOfOthers(menu.defaultSection(), entries);
    for (const [label, jslogContext, enabled] of [
      [UIStrings.enableAllBreakpointsInFile, 'enable-file-breakpoints', true],
      [UIStrings.disableAllBreakpointsInFile, 'disable-file-breakpoints', false],
    ] as const) {
      const run = () => {
        userMetrics.actionTaken(Action.BreakpointsInFileEnabledDisabledFromContextMenu);
        this.#setEnabled(entries, enabled);
      };
      // Greyed out when there is nothing to change. With one ENABLED and one INDETERMINATE entry
      // both items are available, because the indeterminate one needs a change in either
      // direction.
      addItem(menu.debugSection(), label, jslogContext, run, !needingChange(entries, enabled).length);
    }
    void menu.show();
  }

  #showEntryMenu(event: Event, entry: BreakpointEntry, {editable}: BreakpointFileGroup): void {
    const {controller} = this;
    const menu = new ContextMenu(event);
    addItem(menu.revealSection(), UIStrings.revealLocation, 'jump-to-breakpoint', () => controller.jumpToSource(entry));
    // Calls appendItem directly because editLabel returns translated text, whereas addItem expects
    // a key of UIStrings and translates it.
    menu.editSection().appendItem(editLabel(entry), () => controller.breakpointEdited(entry, false), {
      disabled: !editable,
      jslogContext: 'edit-breakpoint',
    });
    // Taken when the menu opens. The enable and disable items act on this list even if new data
    // arrives while the menu is showing.
    const all = this.#allEntries();
    for (const [label, jslogContext, enabled] of [
      [UIStrings.enableAllBreakpoints, 'enable-all-breakpoints', true],
      [UIStrings.disableAllBreakpoints, 'disable-all-breakpoints', false],
    ] as const) {
      const run = () => this.#setEnabled(all, enabled);
      addItem(menu.defaultSection(), label, jslogContext, run, !needingChange(all, enabled).length);
    }
    const remove = () => this.#remove([entry], Action.BreakpointRemovedFromContextMenu);
    addItem(menu.footerSection(), UIStrings.removeBreakpoint, 'remove-breakpoint', remove);
    this.#addRemovalsOfOthers(menu.footerSection(), [entry]);
    void menu.show();
  }

  #addRemovalsOfOthers(section: ContextMenuSection, own: BreakpointEntry[]): void {
    const all = this.#allEntries();
    // Compares by object identity, so the entries passed in must be the objects of the current
    // data and not copies. With three entries in the clicked file and one in another, the group's
    // menu offers to remove that one.
    const others = all.filter(entry => !own.includes(entry));
    const removeOthers = () => this.#remove(others);
    addItem(section, UIStrings.removeOtherBreakpoints, 'remove-other-breakpoints', removeOthers, !others.length);
    addItem(section, UIStrings.removeAllBreakpoints, 'remove-all-breakpoints', () => this.#remove(all));
  }

  // ---- Keys

  #focus(stop: HTMLElement | null | undefined, takesFocus = true): void {
    if (!stop) {
      return;
    }
    // The old stop is reset before the new one is set. In the other order, the query could find
    // the new stop and take its tabindex away again.
    this.#shadow.querySelector('[tabindex="0"]')?.setAttribute('tabindex', '-1');
    stop.tabIndex = 0;
    if (takesFocus) {
      stop.focus();
    }
  }

  async #onKeyDown(event: KeyboardEvent): Promise<void> {
    const {key} = event;
    const stop = stopOf(event);
    if (!stop) {
      return;
    }
    if (key === 'Home' || key === 'End') {
      event.consume(true);
      // The list leaves out entries of closed groups, so End goes to the last header when the last
      // group is collapsed.
      this.#focus(focusStops(this.#shadow).at(key === 'Home' ? 0 : -1));
    } else if (key === 'Enter' || key === ' ') {
      event.consume(true);
      // Clicking the input fires its change event, so keys and mouse share the same handlers. On a
      // group header this switches the file's breakpoints and does not open or close the group.
      stop.querySelector('input')?.click();
    } else if (key.startsWith('Arrow')) {
      // Must happen before the await below, as an event can be cancelled only while it is being
      // dispatched.
      event.consume(true);
      const expand = async (group: HTMLDetailsElement, open: boolean) => group.toggleAttribute('open', open);
      // ArrowRight on a closed header opens the group and yields null, so the focus stays. Pressed
      // again, it yields the first entry. ArrowLeft goes from an entry to its header, and from
      // there closes the group.
      this.#focus(await findNextNodeForKeyboardNavigation(stop, key, expand));
    }
  }
}

function stopOf({target}: Event): HTMLElement | null {
  // Has to name the same kinds of rows as the selector in focusStops, because the arrow keys look
  // up the returned element in that list.
  return (target as Element).closest('[role=checkbox], summary, .breakpoint-item');
}

function isChecked({target}: Event): boolean {
  // The change event fires after the box has switched, so this is the state the user asks for.
  return (target as HTMLInputElement).checked;
}

function needingChange(entries: BreakpointEntry[], enabled: boolean): BreakpointEntry[] {
  // INDETERMINATE equals neither state, so such an entry is included whether enabling or
  // disabling.
  return entries.filter(({status}) => status !== (enabled ? 'ENABLED' : 'DISABLED'));
}

function editLabel({type}: BreakpointEntry): string {
  return i18nString(type === 'LOGPOINT' ? UIStrings.editLogpoint : UIStrings.editCondition);
}

function addItem(section: ContextMenuSection, label: string, jslogContext: string, run: () => void, disabled = false) {
  section.appendItem(i18nString(label), run, {jslogContext, disabled});
}

function rowButton(iconName: string, title: string, jslogContext: string, run: () => void): TemplateResult {
  const onClick = (event: Event) => {
    // Keeps the click from also acting on what surrounds the button. In a group's header it would
    // otherwise open or close the group.
    event.consume(true);
    run();
  };
  // The icon name also decides the data attribute: "edit" and "bin" have one each, and another
  // icon would get neither.
  return html`<rorezuvu-button class="row-button" aria-label=${title} @click=${onClick}
    ?data-edit-breakpoint=${iconName === 'edit'} ?data-remove-breakpoint=${iconName === 'bin'}
    .data=${{variant: 'icon', size: 'SMALL', iconName, title, jslogContext}}></rorezuvu-button>`;
}

// Runs when the module loads, because the browser refuses to construct an element class that is
// not registered yet.
customElements.define('rorezuvu-breakpoint-view', BreakpointsView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-breakpoint-view': BreakpointsView;
  }
}
