/*
 * Lists the DOM breakpoints of all targets in one shared pane and adds the "Break on" submenu to
 * DOM nodes. The models own the breakpoints: checkboxes and menu items call the model, and its
 * events then add, refresh or remove rows, so the list isn't edited directly by the interface. A
 * pause arrives separately as a DebuggerPausedDetails flavor, from which the pane works out the
 * breakpoint that was hit. Rows are built from the state at that moment and need a refresh to show
 * a later one.
 */
import {Linkifier} from '#core/common/registration/Linkifier.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {compare} from '#core/platform/StringUtilities.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {DOMBreakpoint} from '#core/sdk/dom_debugger/DOMBreakpoint.ts';
import {DOMDebuggerModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {BreakpointTypeNouns} from '#panels/sources/debugger/CategorizedBreakpointL10n.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ContextMenu, type Provider} from '#ui/legacy/menus/ContextMenu.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {BreakpointListPane} from './BreakpointListPane.ts';

const UIStrings = {
  noBreakpoints: 'No DOM breakpoints',
  domBreakpointsDescription: 'DOM breakpoints pause on the code that changes a DOM node or its children.',
  domBreakpointsList: 'DOM Breakpoints list',
  sS: '{PH1}: {PH2}',
  sSS: '{PH1}: {PH2}, {PH3}',
  checked: 'checked',
  unchecked: 'unchecked',
  sBreakpointHit: '{PH1} breakpoint hit',
  revealDomNodeInElementsPanel: 'Reveal DOM node in Elements panel',
  removeBreakpoint: 'Remove breakpoint',
  removeAllDomBreakpoints: 'Remove all DOM breakpoints',
  breakOn: 'Break on',
  breakpointRemoved: 'Breakpoint removed',
  breakpointSet: 'Breakpoint set',
  'subtree-modified': 'Subtree modified',
  'attribute-modified': 'Attribute modified',
  'node-removed': 'Node removed',
} as const;
const str_ = i18n.registerUIStrings('panels/browser_debugger/DOMBreakpointsSidebarPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const VIEW_ID = 'sources.dom-breakpoints';

/**
 * Created on first use by DOMBreakpointsSidebarPane.instance() and kept from then on, which is why
 * the listeners set up in the constructor are not removed.
 */
let instance: DOMBreakpointsSidebarPane | undefined;

/** The DOM breakpoints of all targets. The Sources and the Elements panel show this one pane in turn. */
export class DOMBreakpointsSidebarPane extends BreakpointListPane<DOMBreakpoint> {
  /**
   * An element of the items or null. Rows compare themselves with it by identity.
   */
  #hit: DOMBreakpoint | null = null;

  private constructor() {
    super(i18nString(UIStrings.domBreakpointsList));
    this.contentElement.setAttribute('jslog', `${VisualLogging.section(VIEW_ID).track({resize: true})}`);
    this.contentElement.classList.add('dom-breakpoints-container');
    this.placeholder.createChild('div', 'gray-info-message').textContent = i18nString(UIStrings.noBreakpoints);
    const emptyState = new EmptyWidget(
      i18nString(UIStrings.noBreakpoints),
      i18nString(UIStrings.domBreakpointsDescription),
    );
    emptyState.appendLink(documentationAddress('dom-breakpoints'));
    emptyState.element.classList.add('explanation');
    emptyState.show(this.placeholder);

    const targetManager = TargetManager.instance();
    targetManager.addModelListener(DOMDebuggerModel, 'DOMBreakpointAdded', ({data}) => this.#add(data));
    targetManager.addModelListener(DOMDebuggerModel, 'DOMBreakpointToggled', ({data}) => this.refresh(data));
    targetManager.addModelListener(DOMDebuggerModel, 'DOMBreakpointsRemoved', ({data}) => this.#remove(data));
    // Reports models through modelAdded and modelRemoved, which keep the list in step with the
    // targets.
    targetManager.observeModels(DOMDebuggerModel, this);
    // The pane may be created during a pause. This comes last because the hit is looked up among
    // the items.
    this.flavorChanged();
  }

  static instance(): DOMBreakpointsSidebarPane {
    instance ??= new DOMBreakpointsSidebarPane();
    return instance;
  }

  /**
   * Breakpoints have to be retrieved before the model is asked for them, so that those from an
   * earlier session are listed too.
   */
  modelAdded(model: DOMDebuggerModel): void {
    model.retrieveDOMBreakpoints();
    for (const breakpoint of model.domBreakpoints()) {
      this.#add(breakpoint);
    }
  }

  /**
   * Collects the affected breakpoints first, then removes them together.
   */
  modelRemoved(model: DOMDebuggerModel): void {
    this.#remove(this.items.filter(({domDebuggerModel}) => domDebuggerModel === model));
  }

  #add(breakpoint: DOMBreakpoint): void {
    // The swapped arguments sort by type in descending order: subtree-modified, node-removed,
    // attribute-modified.
    this.change(() => this.items.insertWithComparator(breakpoint, (a, b) => compare(b.type, a.type)));
  }

  /**
   * One change() covers the whole batch, so selection and focus are settled once, after the last
   * removal.
   */
  #remove(breakpoints: readonly DOMBreakpoint[]): void {
    this.change(() => {
      // Goes from the highest index down, as each removal shifts the rows behind it. For indexes 1
      // and 3, removing 3 first leaves 1 valid. Breakpoints that aren't listed give -1, sort to
      // the end and are skipped.
      for (const index of breakpoints.map(breakpoint => this.items.indexOf(breakpoint)).sort((a, b) => b - a)) {
        if (index !== -1) {
          this.items.remove(index);
        }
      }
    });
  }

  /**
   * Works out the breakpoint behind the current pause. For a pause with another reason, or none,
   * there is no cause, and an earlier mark disappears.
   */
  flavorChanged(): void {
    const details = Context.instance().flavor(DebuggerPausedDetails);
    const model = details?.reason === 'DOM' ? details.debuggerModel.target().model(DOMDebuggerModel) : null;
    const cause = details?.auxData && model?.resolveDOMBreakpointData(details.auxData as never);
    const previous = this.#hit;
    // Node and type together identify a breakpoint here. Without a cause, the first comparison
    // already fails, so cause.type isn't read.
    this.#hit = this.items.find(({node, type}) => node === cause?.node && type === cause.type) ?? null;
    // Both rows are rebuilt after #hit has changed, because createElementForItem reads it: the old
    // one loses the mark, the new one gets it. Null is ignored by refresh().
    this.refresh(previous);
    this.refresh(this.#hit);
    // Depends on the cause and not on the hit, so the pane opens even if the breakpoint isn't in
    // the list.
    if (cause) {
      void ViewManager.instance().showView(VIEW_ID, false, true);
    }
  }

  /**
   * Builds a row for the current state. The description of the node follows later, because the
   * link to it is created asynchronously.
   */
  createElementForItem(breakpoint: DOMBreakpoint): HTMLElement {
    const {domDebuggerModel, node, type, enabled} = breakpoint;
    const jslog = VisualLogging.domBreakpoint(type).track({keydown: 'ArrowUp|ArrowDown|PageUp|PageDown'});
    const {row, entry} = this.createRow(`${jslog}`);
    const checkbox = CheckboxLabel.create(undefined, enabled, undefined, undefined, true);
    const input = checkbox.checkboxElement;
    input.tabIndex = -1;
    // Only tells the model. The row itself is rebuilt when the model answers with
    // DOMBreakpointToggled.
    input.addEventListener('click', () => domDebuggerModel.toggleDOMBreakpoint(breakpoint, input.checked));
    entry.append(checkbox);
    // The focus is on the entry, not on the checkbox, so Space has to be passed on. Consuming the
    // event keeps it from also scrolling the list.
    entry.addEventListener('keydown', event => {
      if (event.key === ' ') {
        event.consume(true);
        input.click();
      }
    });
    entry.addEventListener('contextmenu', event => showMenu(event, breakpoint));

    const description = entry.createChild('div', 'dom-breakpoint');
    const nodeLine = description.createChild('div', 'monospace');
    const kind = i18nString(UIStrings[type]);
    description.createChild('div').textContent = kind;

    const state = i18nString(enabled ? UIStrings.checked : UIStrings.unchecked);
    const isHit = breakpoint === this.#hit;
    entry.classList.toggle('breakpoint-hit', isHit);
    ARIAUtils.setChecked(entry, enabled);
    ARIAUtils.setDescription(entry, isHit ? i18nString(UIStrings.sBreakpointHit, {PH1: state}) : state);
    ARIAUtils.setLabel(input, kind);
    // Until the link is there, the checkbox is labelled with the kind alone. Afterwards the entry
    // reads, for instance, "Node removed: div, checked" if the link text is "div". The line for
    // the link was created earlier, so it stays above the kind however late the link arrives.
    void Linkifier.linkify(node, {preventKeyboardFocus: true}).then(link => {
      nodeLine.append(link);
      const values = {PH1: kind, PH2: link.deepTextContent(), PH3: state};
      ARIAUtils.setLabel(input, i18nString(UIStrings.sS, values));
      ARIAUtils.setLabel(entry, i18nString(UIStrings.sSS, values));
    });
    return row;
  }
}

/**
 * The handlers don't touch the list: rows disappear through the DOMBreakpointsRemoved event.
 * Removing all acts on the model that owns the clicked breakpoint.
 */
function showMenu(event: Event, {domDebuggerModel, node, type}: DOMBreakpoint): void {
  const menu = new ContextMenu(event);
  for (const [label, jslogContext, handler] of [
    [UIStrings.revealDomNodeInElementsPanel, 'reveal-in-elements', () => void reveal(node)],
    [UIStrings.removeBreakpoint, 'remove-breakpoint', () => domDebuggerModel.removeDOMBreakpoint(node, type)],
    [UIStrings.removeAllDomBreakpoints, 'remove-all-dom-breakpoints', () => domDebuggerModel.removeAllDOMBreakpoints()],
  ] as const) {
    menu.defaultSection().appendItem(i18nString(label), handler, {jslogContext});
  }
  void menu.show();
}

/** "Break on" in the menu of a node. */
export class ContextMenuProvider implements Provider<DOMNode> {
  appendApplicableItems(_event: Event, menu: ContextMenu, node: DOMNode): void {
    const model = node.domModel().target().model(DOMDebuggerModel);
    // Pseudo-elements and targets without a DOMDebuggerModel get no submenu at all.
    if (!model || node.pseudoType()) {
      return;
    }
    const section = menu
      .debugSection()
      .appendSubMenuItem(i18nString(UIStrings.breakOn), false, 'break-on')
      .defaultSection();
    for (const type of ['subtree-modified', 'attribute-modified', 'node-removed'] as const) {
      // The map holds functions, so the noun is fetched when the menu is built. A type without an
      // entry shows its raw name.
      const noun = BreakpointTypeNouns.get(type)?.() ?? type;
      // Read once for each item, so the action and the spoken message fit the check mark that the
      // user saw when choosing it.
      const checked = model.hasDOMBreakpoint(node, type);
      const toggle = (): void => {
        if (checked) {
          model.removeDOMBreakpoint(node, type);
        } else {
          model.setDOMBreakpoint(node, type);
        }
        // Announced for screen readers, since the menu is closed by then and the pane may not be
        // visible.
        ARIAUtils.alert(`${i18nString(checked ? UIStrings.breakpointRemoved : UIStrings.breakpointSet)}: ${noun}`);
      };
      section.appendCheckboxItem(noun, toggle, {checked, jslogContext: type});
    }
  }
}
