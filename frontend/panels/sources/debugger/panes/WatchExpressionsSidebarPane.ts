/*
 * Manages the list of watch expressions: it loads them from a local setting, gives each a
 * WatchExpression row in a shared tree, and saves the list when it changes. Changes of the
 * execution context, the call frame or a variable's value request an update, in which every row
 * evaluates itself. The rows report back through ExpressionUpdated, and the pane then drops a row
 * without an expression and saves the rest. The array of rows is what gets saved, so it has to be
 * changed before #save is called.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ObjectPropertiesSectionsTreeOutline} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import {ObjectPropertiesSectionsTreeExpandController} from '#ui/legacy/components/object_ui/ObjectPropertiesSectionsTreeExpandController.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import paneStyles from './paneList.css?inline';
import {WatchExpression} from './WatchExpression.ts';
import styles from './watchExpression.css?inline';

const UIStrings = {
  addWatchExpression: 'Add watch expression',
  refreshWatchExpressions: 'Refresh watch expressions',
  noWatchExpressions: 'No watch expressions',
  deleteAllWatchExpressions: 'Delete all watch expressions',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/panes/WatchExpressionsSidebarPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

let instance: WatchExpressionsSidebarPane | undefined;

/** The user's expressions with their values. The rows outlive updates, so one that is being typed is left alone. */
export class WatchExpressionsSidebarPane extends ThrottledWidget {
  readonly #setting = Settings.instance().createListSetting<string>('watch-expressions', 'string', 'Local');
  readonly #tree = new ObjectPropertiesSectionsTreeOutline();
  /**
   * Has to come after the tree, which it is given.
   */
  readonly #expandController = new ObjectPropertiesSectionsTreeExpandController(this.#tree);
  readonly #linkifier = new Linkifier();
  readonly #emptyMessage: HTMLElement;
  readonly #buttons: ToolbarButton[];
  #rows: WatchExpression[] = [];

  private constructor() {
    super(true);
    this.registerRequiredCSS(paneStyles);
    const content = this.contentElement;
    content.classList.add('watch-expressions');
    content.setAttribute('jslog', `${VisualLogging.section('sources.watch')}`);
    content.addEventListener('contextmenu', event => this.#onContextMenu(event));
    ARIAUtils.setLabel(content, i18nString(UIStrings.addWatchExpression));
    this.#emptyMessage = content.createChild('div', 'gray-info-message');
    this.#emptyMessage.textContent = i18nString(UIStrings.noWatchExpressions);
    this.#tree.registerRequiredCSS(styles);
    this.#tree.setShowSelectionOnKeyboardFocus(true);
    content.append(this.#tree.element);

    const button = (title: string, icon: string, jslogContext: string, onClick: () => void) => {
      const item = new ToolbarButton(i18nString(title), icon, undefined, jslogContext);
      item.setSize('SMALL');
      item.addEventListener('Click', onClick);
      return item;
    };
    this.#buttons = [
      button(UIStrings.addWatchExpression, 'plus', 'add-watch-expression', () => this.#typeNewExpression()),
      button(UIStrings.refreshWatchExpressions, 'refresh', 'refresh-watch-expressions', () => this.update()),
    ];

    for (const expression of this.#setting.get().filter(Boolean)) {
      this.#addRow(expression);
    }
    this.#showRowsOrMessage();
    Context.instance().addFlavorChangeListener(ExecutionContext, this.update, this);
    Context.instance().addFlavorChangeListener(CallFrame, this.update, this);
    TargetManager.instance().addModelListener(DebuggerModel, 'VariableValueChanged', this.update, this);
    // Rows are created without a value, so the stored expressions need this first evaluation.
    this.update();
  }

  static instance({forceNew = false} = {}): WatchExpressionsSidebarPane {
    if (!instance || forceNew) {
      instance = new WatchExpressionsSidebarPane();
    }
    return instance;
  }

  toolbarItems(): ToolbarButton[] {
    return this.#buttons;
  }

  override focus(): void {
    if (!this.hasFocus() && this.#rows.length) {
      this.#tree.forceSelect();
    }
  }

  protected override async doUpdate(): Promise<void> {
    // Reset before the rows evaluate, as they create their new links with this same linkifier.
    this.#linkifier.reset();
    for (const row of this.#rows) {
      // Not awaited, so a slow expression holds up neither the others nor the end of the update.
      void row.update();
    }
  }

  async focusAndAddExpressionToWatch(expression: string): Promise<void> {
    // A blank text adds nothing, but the view is still shown. Other text is stored as given,
    // without trimming.
    if (expression.trim()) {
      this.#addRow(expression);
      this.#save();
      this.update();
    }
    await ViewManager.instance().showView('sources.watch');
  }

  async #typeNewExpression(): Promise<void> {
    // The view has to be visible before editing starts, or the text field could not take the
    // focus.
    await ViewManager.instance().showView('sources.watch');
    const row = this.#addRow(null);
    // Makes the tree visible for the new row. Nothing is saved yet, since the row has no
    // expression until the edit ends.
    this.#showRowsOrMessage();
    row.startEditing();
  }

  #addRow(expression: string | null): WatchExpression {
    const row = new WatchExpression(expression, this.#expandController, this.#linkifier);
    row.addEventListener('ExpressionUpdated', () => {
      // A deleted row and a new one that was left empty both arrive here with null. The tree
      // element is asked for at this moment because rendering may have replaced the one that was
      // appended below.
      if (!row.expression()) {
        this.#rows = this.#rows.filter(other => other !== row);
        this.#tree.removeChild(row.treeElement());
      }
      this.#save();
    });
    this.#rows.push(row);
    this.#tree.appendChild(row.treeElement());
    return row;
  }

  #save(): void {
    // A row still being typed for the first time has null, which turns into an empty array and
    // vanishes in the flattening: the rows a, null, b are saved as a, b.
    this.#setting.set(this.#rows.flatMap(row => row.expression() || []));
    this.#showRowsOrMessage();
  }

  #showRowsOrMessage(): void {
    this.#emptyMessage.classList.toggle('hidden', this.#rows.length > 0);
    this.#tree.element.classList.toggle('hidden', !this.#rows.length);
  }

  #deleteAll(): void {
    // Emptied first, so that a row which reports while the tree is being cleared can't bring its
    // expression back into the setting.
    this.#rows = [];
    this.#tree.removeChildren();
    this.#save();
  }

  #onContextMenu(event: MouseEvent): void {
    const menu = new ContextMenu(event);
    const section = menu.debugSection();
    // Offered only while no row is being edited, so the menu doesn't open a second text field
    // beside the first.
    if (!this.#rows.some(row => row.isEditing())) {
      section.appendItem(i18nString(UIStrings.addWatchExpression), () => this.#typeNewExpression(), {
        jslogContext: 'add-watch-expression',
      });
    }
    if (this.#rows.length > 1) {
      section.appendItem(i18nString(UIStrings.deleteAllWatchExpressions), () => this.#deleteAll(), {
        jslogContext: 'delete-all-watch-expressions',
      });
    }
    const clicked = this.#tree.treeElementFromEvent(event);
    // A click on a nested property counts for the watched object above it. Outside the rows there
    // is no match, and the menu has just the general items.
    this.#rows.find(row => clicked?.hasAncestorOrSelf(row.treeElement()))?.populateContextMenu(menu, event);
    void menu.show();
  }
}
