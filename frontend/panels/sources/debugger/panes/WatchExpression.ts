/*
 * Keeps one watched expression together with its tree row, which shows the value, a failure or a
 * text field for editing. Evaluation runs asynchronously and ends in #render, which either
 * replaces the row or, when an object follows an object, renews the existing one. Editing and
 * deleting both end in #setExpression, which evaluates again and sends ExpressionUpdated; an
 * expression of null tells the listener that the row is to go. While a prompt exists, answers are
 * discarded, so the text being typed is not overwritten.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {createNameElement} from '#ui/legacy/components/object_ui/createNameElement.ts';
import {JavaScriptREPL} from '#ui/legacy/components/object_ui/JavaScriptREPL.ts';
import {createPropertyValueWithCustomSupport} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import type {ObjectPropertiesSectionsTreeExpandController} from '#ui/legacy/components/object_ui/ObjectPropertiesSectionsTreeExpandController.ts';
import {ObjectPropertyPrompt} from '#ui/legacy/components/object_ui/ObjectPropertyPrompt.ts';
import {RootElement} from '#ui/legacy/components/object_ui/RootElement.ts';
import {renewRow} from '#ui/legacy/components/object_ui/renewRows.ts';
import {valueEditsIn} from '#ui/legacy/components/object_ui/valueEdits.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';

const UIStrings = {
  deleteWatchExpression: 'Delete watch expression',
  notAvailable: '<not available>',
  copyValue: 'Copy value',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/panes/WatchExpression', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A click opens an object only after this time, since it may be the first half of a double click, which edits. */
const SINGLE_CLICK_DELAY = 333;

/** The row of a watched object. The pane provides its context menu. */
class WatchedObject extends RootElement {
  override toggleOnClick = false;

  override onContextMenu(): void {}

  /**
   * The title brings along the header with its click listeners. They go on working in this row
   * because they act through the WatchExpression and not through the row they were made for.
   */
  showDataOf(newer: WatchedObject): void {
    this.object = newer.object;
    this.targetObject = newer.targetObject;
    this.title = newer.title;
  }
}

/** One row of the Watch pane. */
export class WatchExpression extends ObjectWrapper<{ExpressionUpdated: WatchExpression}> {
  /**
   * Results of all evaluations here are put into this object group, under which the protocol can
   * release them together.
   */
  static readonly watchObjectGroupId = 'watch-group';

  readonly #expandController: ObjectPropertiesSectionsTreeExpandController;
  readonly #linkifier: Linkifier;
  /** Null while a new row is being typed, and once the row is deleted. */
  #expression: string | null;
  #result: RemoteObject | null = null;
  #treeElement = new TreeElement();
  #valueElement: Element | null = null;
  #prompt: ObjectPropertyPrompt | null = null;
  /**
   * Number of the latest update; an answer that belongs to a lower number is out of date.
   */
  #lastUpdate = 0;
  #clickTimer?: number;

  constructor(
    expression: string | null,
    expandController: ObjectPropertiesSectionsTreeExpandController,
    linkifier: Linkifier,
  ) {
    super();
    this.#expression = expression;
    this.#expandController = expandController;
    this.#linkifier = linkifier;
    this.#render(null);
  }

  treeElement(): TreeElement {
    return this.#treeElement;
  }

  expression(): string | null {
    return this.#expression;
  }

  isEditing(): boolean {
    return this.#prompt !== null;
  }

  /** Evaluates again. The answer is dropped if a later update has started meanwhile. */
  async update(): Promise<void> {
    // Counts up even if nothing will be evaluated. So deleting the expression, or an update during
    // editing, also invalidates an answer that is still on its way.
    const update = ++this.#lastUpdate;
    const context = Context.instance().flavor(ExecutionContext);
    const text = this.#expression;
    if (!text || this.isEditing()) {
      return;
    }
    // Without an execution context nothing is evaluated, not even the names are substituted. The
    // answer is then undefined and the row shows the value as not available.
    const answer = await context?.evaluate(
      {
        expression: await JavaScriptREPL.substituteNames(text, context).catch(() => text),
        objectGroup: WatchExpression.watchObjectGroupId,
        includeCommandLineAPI: false,
        silent: true,
        returnByValue: false,
        generatePreview: false,
      },
      false,
      false,
    );
    // Rendering would remove the field in which the user is changing a property of the watched
    // object, so the answer waits for that edit to end.
    await valueEditsIn(this.#treeElement);
    // Both may have changed during the waits. If update 1 is still waiting when update 2 starts,
    // the latest number is 2 and the answer of 1 is dropped, whichever arrives first.
    if (update === this.#lastUpdate && !this.isEditing()) {
      const {object = null, exceptionDetails} = answer && 'object' in answer ? answer : {};
      this.#render(exceptionDetails ? null : object, exceptionDetails);
    }
  }

  #setExpression(expression: string | null): void {
    if (this.#expression && this.#expression !== expression) {
      this.#expandController.stopWatchSectionsWithId(this.#expression);
    }
    this.#expression = expression;
    // The old value must not stand beside the new expression until the answer comes. This also
    // swaps an object's row for a plain one, so the next object gets a row registered under the
    // new expression. A deleted row needs no rendering, as the listener removes it.
    if (expression) {
      this.#render(null);
    }
    void this.update();
    this.dispatchEventToListeners('ExpressionUpdated', this);
  }

  // ---- Showing

  #render(result: RemoteObject | null, exception?: Protocol.Runtime.ExceptionDetails): void {
    this.#result = result;
    // A value with a custom preview is drawn within the title, so it gets a plain row without
    // children, like a number or a failure.
    const isObject = result?.hasChildren && !result.customPreview();
    const row = isObject ? new WatchedObject(result, this.#linkifier) : new TreeElement();
    const element = document.createElement('div');
    element.className = 'watch-expression monospace';
    const header = element.createChild('div', 'watch-expression-header');
    header.append(this.#createTitle(result, exception));
    row.title = element;
    row.listItemElement.classList.add('watch-expression-tree-item');
    header.addEventListener('dblclick', event => {
      event.consume();
      this.startEditing();
    });
    row.listItemElement.addEventListener('keydown', event => this.#onKeyDown(event));
    if (row instanceof WatchedObject) {
      header.classList.add('watch-expression-object-header');
      header.addEventListener('click', event => this.#onObjectClick(event));
      // Keeping the present row for a new object spares the tree from losing its opened
      // properties. The kept row has its key listener and its registration with the expand
      // controller already, hence the early return.
      if (this.#treeElement instanceof WatchedObject) {
        void renewRow(this.#treeElement, row);
        return;
      }
      this.#expandController.watchSection(this.#expression ?? '', row);
    }

    const previous = this.#treeElement;
    this.#treeElement = row;
    const {parent, selected} = previous;
    if (parent) {
      const hadFocus = previous.listItemElement.hasFocus();
      // The new row goes in at the old one's index before the old one is removed, so it keeps its
      // place and can take over the selection. The argument of select() tells whether the old row
      // had the focus.
      parent.insertChild(row, parent.indexOfChild(previous));
      if (selected || !row.treeOutline?.selectedTreeElement) {
        row.select(!hadFocus);
      }
      parent.removeChild(previous);
    }
  }

  #createTitle(result: RemoteObject | null, exception?: Protocol.Runtime.ExceptionDetails): HTMLElement {
    const title = document.createElement('div');
    title.className = 'watch-expression-title tree-element-title';
    title.classList.toggle('dimmed', !result);
    const deleteButton = new Button();
    deleteButton.className = 'watch-expression-delete-button';
    deleteButton.data = {
      variant: 'icon',
      iconName: 'bin',
      size: 'SMALL',
      title: i18nString(UIStrings.deleteWatchExpression),
      jslogContext: 'delete-watch-expression',
    };
    onInvokeElement(deleteButton, event => {
      event.consume(true);
      this.#setExpression(null);
    });
    const name = createNameElement(this.#expression ?? '');
    Tooltip.install(name, this.#expression);
    title.append(deleteButton, name);
    title.createChild('span', 'watch-expressions-separator').textContent = ': ';
    // Kept so that populateContextMenu can tell a click on the value from one on the name.
    this.#valueElement = result
      ? createPropertyValueWithCustomSupport(result, false, false, title, this.#linkifier).element
      : createFailure(exception?.exception);
    title.append(this.#valueElement);
    return title;
  }

  #onObjectClick(event: MouseEvent): void {
    event.consume(true);
    window.clearTimeout(this.#clickTimer);
    // The first click of a double click has detail 1 and starts the timer; the second has detail
    // 2, which has just cleared it and starts none. A second click 200 ms after the first
    // therefore edits without opening the object.
    if (event.detail === 1) {
      this.#clickTimer = window.setTimeout(() => {
        if (this.#treeElement.expanded) {
          this.#treeElement.collapse();
        } else if (!this.isEditing()) {
          this.#treeElement.expand();
        }
      }, SINGLE_CLICK_DELAY);
    }
  }

  #onKeyDown(event: KeyboardEvent): void {
    // Keys typed into the text field can reach the row too. Without this check, Delete would
    // remove the whole expression instead of a character.
    if (this.isEditing()) {
      return;
    }
    if (event.key === 'Enter') {
      event.consume(true);
      this.startEditing();
    } else if (event.key === 'Delete') {
      event.consume(true);
      this.#setExpression(null);
    }
  }

  // ---- Editing

  startEditing(): void {
    if (this.isEditing()) {
      return;
    }
    const row = this.#treeElement;
    const element = document.createElement('div');
    element.className = 'watch-expression monospace';
    const field = element.createChild('div');
    field.textContent = this.#expression;
    row.title = element;
    row.select();
    // Selecting the row from now on must not take the focus from the text field. #finishEditing
    // reverts it.
    row.setDisableSelectFocus(true);
    row.listItemElement.classList.add('watch-expression-editing');
    row.collapse();

    this.#prompt = new ObjectPropertyPrompt();
    this.#prompt.renderAsBlock();
    const proxy = this.#prompt.attachAndStartEditing(field, () => this.#finishEditing(true));
    proxy.classList.add('watch-expression-text-prompt-proxy');
    proxy.addEventListener('keydown', event => {
      // While an input method is composing, Enter and Escape belong to it and don't end the edit.
      if ((event.key === 'Enter' || event.key === 'Escape') && !event.isComposing) {
        event.consume(true);
        this.#finishEditing(event.key === 'Enter');
      }
    });
    field.getComponentSelection()?.selectAllChildren(field);
  }

  #finishEditing(commit: boolean): void {
    const prompt = this.#prompt;
    if (!prompt) {
      return;
    }
    // Escape goes back to the former expression, which is null for a new row, so that row
    // disappears. Enter with nothing but spaces gives an empty text, which becomes null below and
    // deletes the row too.
    const expression = commit ? prompt.text().trim() : this.#expression;
    // Cleared before detach() because the callback given to the prompt also leads here; a second
    // call then returns at once. The update in #setExpression needs it as well, since it does
    // nothing during an edit.
    this.#prompt = null;
    this.#treeElement.setDisableSelectFocus(false);
    prompt.detach();
    this.#setExpression(expression || null);
  }

  populateContextMenu(menu: ContextMenu, event: Event): void {
    if (this.isEditing()) {
      return;
    }
    menu.editSection().appendItem(i18nString(UIStrings.deleteWatchExpression), () => this.#setExpression(null), {
      jslogContext: 'delete-watch-expression',
    });
    const result = this.#result;
    if (result?.type === 'number' || result?.type === 'string') {
      // The row shows only the start of a long text.
      const text = result.type === 'string' ? JSON.stringify(result.description) : result.description;
      menu
        .clipboardSection()
        .appendItem(i18nString(UIStrings.copyValue), () => InspectorFrontendHostInstance.copyText(text), {
          jslogContext: 'copy-watch-expression-value',
        });
    }
    // The items for the object itself are added just for a click on the value; the path is used
    // because the click may have hit an element inside it.
    if (result && this.#valueElement && event.composedPath().includes(this.#valueElement)) {
      menu.appendApplicableItems(result);
    }
  }
}

/** A name that is out of scope is usual and stays quiet; a syntax error never goes away by itself, so it shows. */
function createFailure(exception?: Protocol.Runtime.RemoteObject): HTMLElement {
  const element = document.createElement('span');
  element.className = 'watch-expression-error value';
  // Of a description with a stack, only the first line fits in the row. The tooltip has all of it.
  const syntaxError = exception?.className === 'SyntaxError' && exception.description?.split('\n')[0];
  element.textContent = syntaxError || i18nString(UIStrings.notAvailable);
  Tooltip.install(element, exception?.description);
  return element;
}
