/*
 * Shows browser event breakpoints as a two-level tree of checkboxes, with categories above their
 * breakpoints, and marks the row that explains the current pause. The base class builds the tree
 * once from a fixed list and keeps a map from breakpoint to row, used both for toggling and for
 * finding the hit. Debugger events and a change of the current target all lead to update(), which
 * works out the mark afresh. The two subclasses supply the breakpoints and the pause reason they
 * respond to, and translate the details of a pause into a breakpoint.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import type {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import type {CategorizedBreakpoint} from '#core/sdk/dom_debugger/CategorizedBreakpoint.ts';
import {DOMDebuggerManager} from '#core/sdk/dom_debugger/DOMDebuggerManager.ts';
import {EventBreakpointsManager} from '#core/sdk/dom_debugger/EventBreakpointsManager.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {getLocalizedBreakpointName} from '#panels/sources/debugger/CategorizedBreakpointL10n.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './breakpointPanes.css?inline';

/**
 * Apart from breakpointHit, the keys are category names as returned by category(). A new category
 * needs an entry under exactly that name, since the cast in titleOf keeps the compiler from
 * noticing a missing one.
 */
const UIStrings = {
  breakpointHit: 'breakpoint hit',
  animation: 'Animation',
  'auction-worklet': 'Ad Auction Worklet',
  canvas: 'Canvas',
  clipboard: 'Clipboard',
  control: 'Control',
  device: 'Device',
  'dom-mutation': 'DOM Mutation',
  'drag-drop': 'Drag / drop',
  geolocation: 'Geolocation',
  keyboard: 'Keyboard',
  load: 'Load',
  media: 'Media',
  mouse: 'Mouse',
  notification: 'Notification',
  parse: 'Parse',
  'picture-in-picture': 'Picture-in-Picture',
  pointer: 'Pointer',
  script: 'Script',
  'shared-storage-worklet': 'Shared Storage Worklet',
  timer: 'Timer',
  touch: 'Touch',
  'trusted-type-violation': 'Trusted Type Violations',
  'web-audio': 'WebAudio',
  window: 'Window',
  worker: 'Worker',
  xhr: 'XHR',
} as const;
const str_ = i18n.registerUIStrings('panels/browser_debugger/CategorizedBreakpointsSidebarPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A row with a checkbox, which Space toggles. */
class CheckboxRow extends TreeElement {
  readonly #checkbox: HTMLInputElement;

  /**
   * The label is held in a local variable because the superclass needs it before "this" may be
   * used. The checkbox leaves the tab order, as the keyboard works on the tree row. By the time
   * its click listener runs, the browser has already flipped "checked", so onToggle receives the
   * new state.
   */
  constructor(title: string, jslogContext: string, onToggle: (checked: boolean) => void) {
    const label = CheckboxLabel.create(title, false, undefined, jslogContext, true);
    super(label, false, jslogContext);
    this.#checkbox = label.checkboxElement;
    this.#checkbox.tabIndex = -1;
    this.#checkbox.addEventListener('click', () => onToggle(this.#checkbox.checked));
  }

  /**
   * Goes through a real click, so keyboard and mouse share the same listener.
   */
  override onspace(): boolean {
    this.#checkbox.click();
    return true;
  }

  /** Checked if any breakpoint is enabled, and mixed unless all are. */
  show(breakpoints: readonly CategorizedBreakpoint[]): void {
    const checked = breakpoints.some(breakpoint => breakpoint.enabled());
    // With two of three enabled, the box is checked and mixed; with none enabled it is neither. A
    // row for a single breakpoint can't be mixed.
    const isMixed = checked && breakpoints.some(breakpoint => !breakpoint.enabled());
    this.#checkbox.checked = checked;
    this.#checkbox.indeterminate = isMixed;
    // Set on the tree row too, because that is the element the keyboard user is on, not the
    // checkbox.
    this.listItemElement.ariaChecked = isMixed ? 'mixed' : String(checked);
  }
}

/** Breakpoints on events of the browser, by category. Marks the one that has caused a pause. */
abstract class CategorizedBreakpointsSidebarPane extends VBox {
  readonly #tree = new TreeOutlineInShadow();
  readonly #rows = new Map<CategorizedBreakpoint, CheckboxRow>();
  readonly #viewId: string;
  readonly #pausedReason: string;
  /**
   * Remembered so that the next update() can take the mark off again.
   */
  #hitRow: HTMLElement | null = null;

  constructor(breakpoints: readonly CategorizedBreakpoint[], viewId: string, pausedReason: string) {
    super(true);
    this.#viewId = viewId;
    this.#pausedReason = pausedReason;
    this.contentElement.setAttribute('jslog', `${VisualLogging.section(viewId)}`);
    this.#tree.registerRequiredCSS(styles);
    this.#tree.setShowSelectionOnKeyboardFocus(true);
    this.contentElement.append(this.#tree.element);

    const titleOf = (category: string) => i18nString(UIStrings[category as keyof typeof UIStrings]);
    const {locale} = RorEzuvuLocale.instance();
    const categories = [...Map.groupBy(breakpoints, breakpoint => breakpoint.category())];
    // Sorted by translated title in the interface locale, so the order differs between languages.
    // Within a category, breakpoints keep the order in which they were passed in.
    for (const [category, members] of categories.sort(([a], [b]) => titleOf(a).localeCompare(titleOf(b), locale))) {
      this.#addCategory(titleOf(category), category, members);
    }
    this.#tree.firstChild()?.select(true);

    // A reload during a pause ends it without a resume.
    for (const event of ['DebuggerPaused', 'DebuggerResumed', 'GlobalObjectCleared'] as const) {
      TargetManager.instance().addModelListener(DebuggerModel, event, this.update, this);
    }
    Context.instance().addFlavorChangeListener(Target, this.update, this);
    // The pane may be opened for the first time during a pause.
    queueMicrotask(() => this.update());
  }

  /**
   * Called only for a pause with this pane's reason and with auxData present. Null means that no
   * breakpoint of this pane explains the pause, and no row is marked.
   */
  protected abstract getBreakpointFromPausedDetails(details: DebuggerPausedDetails): CategorizedBreakpoint | null;

  /**
   * A separate method so that a subclass can add work to each toggle, whether it comes from a
   * single row or from a category.
   */
  protected toggleBreakpoint(breakpoint: CategorizedBreakpoint, enabled: boolean): void {
    breakpoint.setEnabled(enabled);
  }

  #addCategory(title: string, category: string, breakpoints: readonly CategorizedBreakpoint[]): void {
    // Applies the new state to the given breakpoints and repaints their rows, then repaints the
    // category from all its members. Switching off one of three enabled breakpoints thus turns the
    // category to mixed. Using categoryRow before its declaration works because this runs only
    // after a click.
    const toggle = (toggled: readonly CategorizedBreakpoint[], enabled: boolean): void => {
      for (const breakpoint of toggled) {
        this.toggleBreakpoint(breakpoint, enabled);
        this.#rows.get(breakpoint)?.show([breakpoint]);
      }
      categoryRow.show(breakpoints);
    };
    const categoryRow = new CheckboxRow(title, category, enabled => toggle(breakpoints, enabled));
    categoryRow.show(breakpoints);
    this.#tree.appendChild(categoryRow);
    for (const breakpoint of breakpoints) {
      const {name} = breakpoint;
      const row = new CheckboxRow(getLocalizedBreakpointName(name), toKebabCase(name), enabled =>
        toggle([breakpoint], enabled),
      );
      row.listItemElement.classList.add('source-code', 'breakpoint');
      row.show([breakpoint]);
      categoryRow.appendChild(row);
      this.#rows.set(breakpoint, row);
    }
  }

  override focus(): void {
    this.#tree.forceSelect();
  }

  /**
   * Takes the old mark off before looking for a new one, so the same method serves pausing,
   * resuming and switching targets, and at most one row is marked.
   */
  update(): void {
    const details = Context.instance().flavor(Target)?.model(DebuggerModel)?.debuggerPausedDetails();
    this.#hitRow?.classList.remove('breakpoint-hit');
    this.#hitRow?.removeAttribute('aria-description');
    this.#hitRow = null;
    // Without a pause, details is undefined and the checks below fall through without a row.
    const isOurs = details?.reason === this.#pausedReason && details.auxData;
    const breakpoint = isOurs && this.getBreakpointFromPausedDetails(details);
    const row = breakpoint && this.#rows.get(breakpoint);
    if (row) {
      // Brings the pane to the front and opens the category, since the hit row could otherwise sit
      // unseen in a collapsed branch.
      void ViewManager.instance().showView(this.#viewId, false, true);
      row.parent?.expand();
      this.#hitRow = row.listItemElement;
      this.#hitRow.classList.add('breakpoint-hit');
      ARIAUtils.setDescription(this.#hitRow, i18nString(UIStrings.breakpointHit));
    }
  }
}

export class EventListenerBreakpointsSidebarPane extends CategorizedBreakpointsSidebarPane {
  constructor() {
    super(
      [
        ...DOMDebuggerManager.instance().eventListenerBreakpoints(),
        ...EventBreakpointsManager.instance().eventListenerBreakpoints(),
      ],
      'sources.event-listener-breakpoints',
      'EventListener',
    );
  }

  /**
   * Two managers contribute breakpoints to this pane, so both may have to be asked. The second one
   * is consulted only if the first finds nothing.
   */
  protected getBreakpointFromPausedDetails({auxData}: DebuggerPausedDetails): CategorizedBreakpoint | null {
    const data = auxData as {eventName: string; targetName: string};
    return (
      DOMDebuggerManager.instance().resolveEventListenerBreakpoint(data) ??
      EventBreakpointsManager.instance().resolveEventListenerBreakpoint(data)
    );
  }
}

export class CSPViolationBreakpointsSidebarPane extends CategorizedBreakpointsSidebarPane {
  constructor() {
    super(DOMDebuggerManager.instance().cspViolationBreakpoints(), 'sources.csp-violation-breakpoints', 'CSPViolation');
  }

  /**
   * Finds the breakpoint by violation type. Without a match, undefined becomes null.
   */
  protected getBreakpointFromPausedDetails({auxData}: DebuggerPausedDetails): CategorizedBreakpoint | null {
    const breakpoints = DOMDebuggerManager.instance().cspViolationBreakpoints();
    return breakpoints.find(breakpoint => breakpoint.type() === auxData?.violationType) ?? null;
  }

  /**
   * The manager is called after the state has changed, so it can see the new value. Toggling a
   * category of two breakpoints comes through here twice.
   */
  protected override toggleBreakpoint(breakpoint: CategorizedBreakpoint, enabled: boolean): void {
    breakpoint.setEnabled(enabled);
    DOMDebuggerManager.instance().updateCSPViolationBreakpoints();
  }
}
