/*
 * Fills tree nodes with rows for the properties of an object, draws those rows, and lets the user
 * run getters, search and edit values. Opening a row leads to `populate`, which chooses between
 * runs of a long array, the first part of a large object and the full list, while `listRows`
 * settles which rows there are and in what order. A weak map ties each property to the object it
 * was read for, and getters, edits and menus depend on it. An edit goes from `startEditing` over
 * `editingCommitted` to `applyExpression`, which usually has the parent fetch its rows again.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {type CallFunctionResult, LocalJSONObject, RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {
  type DomChange,
  highlightedSearchResultClassName,
  highlightRangesWithStyleClass,
  revertDomChanges,
} from '#ui/legacy/dom/Highlighting.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {TreeOutline} from '#ui/legacy/tree/TreeOutline.ts';
import {ArrayGroupingTreeElement} from './ArrayGroupingTreeElement.ts';
import {createNameElement} from './createNameElement.ts';
import {readFirstProperties} from './largeObject.ts';
import {ObjectPropertyPrompt} from './ObjectPropertyPrompt.ts';
import type {ObjectPropertyValue} from './ObjectPropertyValue.ts';
import {appendCopyValueItem, appendExpansionItems} from './objectMenuItems.ts';
import {compareProperties, isDisplayableProperty} from './propertyOrder.ts';
import {appendMemoryIcon, appendMemoryItem, createPropertyValue} from './propertyValue.ts';
import {InitialVisibleChildrenLimit, type LimitedList, RemainingRowsTreeElement} from './RemainingRowsTreeElement.ts';
import {valueEditEnded, valueEditStarted, valueEditsIn} from './valueEdits.ts';

const UIStrings = {
  noProperties: 'No properties',
  dots: '(...)',
  invokePropertyGetter: 'Invoke property getter',
  valueUnavailable: '<value unavailable>',
  valueNotAccessibleToTheDebugger: 'Value is not accessible to the debugger',
  copyPropertyPath: 'Copy property path',
  stringIsTooLargeToEdit: '<string is too large to edit>',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/object_ui/ObjectPropertyTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** `All` lists what one request gives, the prototype chain included; the default leaves inherited values out. */
export const PropertyListMode = Object.freeze({All: 0, OwnWithPrototypeAccessors: 1});
export type PropertyListMode = (typeof PropertyListMode)[keyof typeof PropertyListMode];

/** Longer arrays are shown in runs. */
const ARRAY_LOAD_THRESHOLD = 100;
/**
 * Limits two things: the description of an open row, which is cut in the middle, and the text
 * offered for editing.
 */
const MAX_DESCRIPTION_LENGTH = 10_000;

/**
 * Decides between dot and bracket notation in paths: `foo` and `$a` match, `a-b` and `1a` don't.
 * The two joiner characters are allowed after the first position only.
 */
const IDENTIFIER = /^[$_\p{ID_Start}](?:[$\p{ID_Continue}]|\u200C|\u200D)*$/u;
/**
 * Matches canonical indexes only. "0" and "12" can stand bare in brackets, while "01" is a
 * different key and has to be quoted.
 */
const ARRAY_INDEX = /^(?:0|[1-9]\d*)$/;

/** The options that a row reads from its tree. A tree without them shows prototypes and can't be edited. */
export interface ObjectPropertiesTree extends TreeOutline {
  /** Draws the values, by default without the app's own formatters. */
  createValue?: typeof createPropertyValue;
  editable?: boolean;
  skipsPrototype?: boolean;
}

interface PopulateOptions extends Pick<LimitedList, 'furtherRowCount'> {
  linkifier?: Linkifier;
  emptyPlaceholder?: string | null;
  mode?: PropertyListMode;
  /**
   * These are sorted in among the fetched properties. Passing some rules out the shortcut for
   * large objects.
   */
  extraProperties?: readonly RemoteObjectProperty[];
  /** The owner of the properties, if it isn't the value itself. */
  targetValue?: RemoteObject;
}

/** The object on which a property's getter runs, and which an edit changes. */
const owners = new WeakMap<RemoteObjectProperty, RemoteObject>();

/** One property of an object: its name, its value, and below it what the value holds. */
export class ObjectPropertyTreeElement extends TreeElement {
  property: RemoteObjectProperty;
  override toggleOnClick = true;
  /**
   * The record needed to undo the search highlighting of the current elements.
   */
  highlightChanges: DomChange[] = [];
  readonly linkifier?: Linkifier;
  /**
   * This and the next two are set by `update`, which first runs when the row is attached. Before
   * that, `path` has nothing to read.
   */
  nameElement!: HTMLElement;
  valueElement!: HTMLElement;
  rowContainer!: HTMLElement;
  propertyValue?: ObjectPropertyValue;
  /** Replaces the value while the row is expanded. */
  expandedValueElement: HTMLElement | null = null;
  /**
   * Locks this row even in an editable tree.
   */
  readOnly = false;
  prompt?: ObjectPropertyPrompt;
  editableDiv?: HTMLElement;
  /**
   * Set by `repopulate` and used at the next fetch, so that a row edited far down is listed again
   * at once.
   */
  furtherRowCount?: number;

  constructor(property: RemoteObjectProperty, linkifier?: Linkifier) {
    super();
    this.property = property;
    this.linkifier = linkifier;
    // Expanding recursively stops at prototypes; otherwise it would open the whole chain below
    // each object.
    this.setExpandRecursively(property.name !== '[[Prototype]]');
    // Passing the row itself makes the browser call `handleEvent`.
    this.listItemElement.addEventListener('contextmenu', this);
  }

  // ---- Filling a tree

  static setOwner(property: RemoteObjectProperty, owner: RemoteObject | undefined): void {
    // Without an owner, an entry made earlier stays in place.
    if (owner) {
      owners.set(property, owner);
    }
  }

  /** Fetches what the value holds and puts a row for each property below the element. */
  static async populate(
    treeElement: TreeElement,
    value: RemoteObject,
    skipProto: boolean,
    skipGettersAndSetters: boolean,
    {
      linkifier,
      emptyPlaceholder,
      mode = PropertyListMode.OwnWithPrototypeAccessors,
      extraProperties = [],
      targetValue = value,
      furtherRowCount = 0,
    }: PopulateOptions = {},
  ): Promise<void> {
    const length = value.arrayLength();
    // An array of 100 elements is still listed directly; one of 101 is grouped, over the indexes 0
    // to 100.
    if (length > ARRAY_LOAD_THRESHOLD) {
      treeElement.removeChildren();
      await ArrayGroupingTreeElement.populateArray(
        treeElement,
        value,
        0,
        length - 1,
        linkifier,
        ObjectPropertyTreeElement,
      );
      appendNoteIfReleased(treeElement);
      return;
    }
    // Example: after an edit in row 250 the count is 250, so the limit lies 250 above the usual
    // one and the edited row is again among those shown.
    const visibleLimit = InitialVisibleChildrenLimit + furtherRowCount;
    // The shortcut reads only the start of the object, so it fits neither a listing with the whole
    // prototype chain nor extra properties that must be sorted in among the others.
    const isWholeObject = mode === PropertyListMode.OwnWithPrototypeAccessors && !extraProperties.length;
    const first = isWholeObject && (await readFirstProperties(value, visibleLimit));
    if (first) {
      // Rows with an open edit must not disappear under the user, so wait before removing them.
      await valueEditsIn(treeElement);
      treeElement.removeChildren();
      const appendRow = rowAppender(targetValue, linkifier);
      for (const property of first.properties.sort(compareProperties).filter(hasRow)) {
        appendRow(treeElement, property);
      }
      // Includes properties that can only be set, although they got no row above.
      const shownNames = new Set(first.properties.map(({name}) => name));
      // Fetches the full list, because the first read gave only a part and a total. Own properties
      // with string names that were handled already are dropped. A symbol whose text equals such a
      // name stays, and so does an inherited property of the same name, since they are different
      // properties. A failed request passes its empty result on.
      const loadRemaining = async () => {
        const {properties, internalProperties} = await RemoteObject.loadFromObjectPerProto(value, true);
        return (
          properties &&
          listRows(treeElement, properties, internalProperties, skipProto, skipGettersAndSetters).filter(
            ({name, isOwn, symbol}) => !(isOwn && !symbol && shownNames.has(name)),
          )
        );
      };
      treeElement.appendChild(new RemainingRowsTreeElement(first.propertyCount, loadRemaining, appendRow));
      return;
    }
    const {properties, internalProperties} =
      mode === PropertyListMode.All
        ? {...(await value.getAllProperties(false, true)), internalProperties: null}
        : await RemoteObject.loadFromObjectPerProto(value, true);
    // Waiting after the request, not before it, also covers an edit begun while the request ran.
    // Until then the old rows stay visible.
    await valueEditsIn(treeElement);
    treeElement.removeChildren();
    if (properties) {
      ObjectPropertyTreeElement.populateWithProperties(
        treeElement,
        [...properties, ...extraProperties],
        internalProperties,
        skipProto,
        skipGettersAndSetters,
        targetValue,
        linkifier,
        emptyPlaceholder,
        visibleLimit,
      );
    }
    // Has an effect only when the request gave no properties; otherwise there is at least a
    // placeholder by now.
    appendNoteIfReleased(treeElement);
  }

  /** Puts the rows below the node, for properties that the caller has already. */
  static populateWithProperties(
    treeNode: TreeElement,
    properties: RemoteObjectProperty[],
    internalProperties: readonly RemoteObjectProperty[] | null,
    skipProto: boolean,
    skipGettersAndSetters: boolean,
    owner?: RemoteObject,
    linkifier?: Linkifier,
    emptyPlaceholder?: string | null,
    visibleLimit = Number.POSITIVE_INFINITY,
  ): void {
    // Sorts the caller's `properties` array in place. Rows that the node already has are not
    // removed, so the caller must clear it first if needed.
    const listed = listRows(treeNode, properties, internalProperties, skipProto, skipGettersAndSetters);
    const appendRow = rowAppender(owner, linkifier);
    for (const property of listed.slice(0, visibleLimit)) {
      appendRow(treeNode, property);
    }
    if (listed.length > visibleLimit) {
      treeNode.appendChild(new RemainingRowsTreeElement(listed.length, listed.slice(visibleLimit), appendRow));
    }
    // When there are very many objects, the debug server forgets the oldest and lists nothing for them.
    const isForgotten =
      !properties.length && !internalProperties?.length && Boolean(owner?.preview?.properties?.length);
    // A preview that names properties, together with an empty answer, shows that the object did
    // have content, so "No properties" would be false.
    ObjectPropertyTreeElement.appendEmptyPlaceholderIfNeeded(
      treeNode,
      isForgotten ? i18nString(UIStrings.valueUnavailable) : emptyPlaceholder,
    );
  }

  /**
   * Does nothing once the node has a child, so it can be called after any attempt to fill it. A
   * null or empty text falls back to the general message.
   */
  static appendEmptyPlaceholderIfNeeded(treeNode: TreeElement, emptyPlaceholder?: string | null): void {
    if (!treeNode.childCount()) {
      const title = document.createElement('div');
      title.className = 'gray-info-message';
      title.textContent = emptyPlaceholder || i18nString(UIStrings.noProperties);
      treeNode.appendChild(new TreeElement(title));
    }
  }

  /** "(...)", which asks the app for the value at the end of a path when it is clicked. */
  static createRemoteObjectAccessorPropertySpan(
    object: RemoteObject | null,
    propertyPath: readonly string[],
    callback: (result: CallFunctionResult) => void,
  ): HTMLElement {
    const root = document.createElement('span');
    const element = root.createChild('span') as HTMLElement;
    element.textContent = i18nString(UIStrings.dots);
    // Without an object there is nothing to ask, and the dots remain plain text.
    if (object) {
      // Runs in the app with the object as `this`, so it must not use anything from the
      // surrounding scope. The path comes as one JSON string: ["a","b"] yields the value of
      // `this.a.b`.
      function getPath(this: unknown, path: string): unknown {
        let result = this;
        const names = JSON.parse(path);
        for (let i = 0; i < names.length; ++i) {
          result = (result as Record<string, unknown>)[names[i]];
        }
        return result;
      }
      makeGetterButton(element, async () => {
        callback(await object.callFunction(getPath, [{value: JSON.stringify(propertyPath)}]));
      });
    }
    return root;
  }

  override async onpopulate(): Promise<void> {
    const {name, value} = this.property;
    if (!value) {
      return;
    }
    // Getters found on a prototype must run on the object that inherits them. `size` below the
    // prototype of a Map, for example, would throw if it ran on `Map.prototype`. Each prototype
    // row therefore hands its own owner down, which also works for a chain of several prototypes.
    const owner = name === '[[Prototype]]' ? owners.get(this.property) : value;
    await ObjectPropertyTreeElement.populate(this, value, this.#tree()?.skipsPrototype ?? false, false, {
      linkifier: this.linkifier,
      targetValue: owner,
      furtherRowCount: this.furtherRowCount,
    });
  }

  #tree(): ObjectPropertiesTree | null {
    return this.treeOutline;
  }

  // ---- The row

  override onattach(): void {
    // The row can only be drawn now, because its path depends on the parent and its way of drawing
    // values on the tree.
    this.update();
    this.updateExpandable();
  }

  override onexpand(): void {
    this.showExpandedValueElement(true);
  }

  override oncollapse(): void {
    this.showExpandedValueElement(false);
  }

  showExpandedValueElement(expanded: boolean): void {
    if (this.expandedValueElement) {
      const [shown, hidden] = expanded
        ? [this.expandedValueElement, this.valueElement]
        : [this.valueElement, this.expandedValueElement];
      // `replaceWith` does nothing for an element without a parent, so repeating the call for the
      // same state is harmless.
      hidden.replaceWith(shown);
    }
  }

  updateExpandable(): void {
    const {value, wasThrown} = this.property;
    // A thrown value is shown but can't be opened, and a custom preview brings its own way to
    // expand.
    this.setExpandable(Boolean(value && !value.customPreview() && value.hasChildren && !wasThrown));
  }

  /** Shows the property anew. */
  update(): void {
    const {name, value, enumerable, isOwn, synthetic, wasThrown} = this.property;
    this.nameElement = createNameElement(name, this.property.private);
    this.nameElement.classList.toggle('object-properties-section-dimmed', !enumerable);
    this.nameElement.classList.toggle('own-property', isOwn);
    this.nameElement.classList.toggle('synthetic-property', synthetic);
    // Must come before the value is drawn, since `path` reads the result.
    this.updatePropertyPath();

    // The row of entries shows just its name; the entries themselves are its children.
    const isOfEntries = isEntries(this.property);
    this.propertyValue = undefined;
    if (value && !isOfEntries) {
      const createValue = this.#tree()?.createValue ?? createPropertyValue;
      this.propertyValue = createValue(
        value,
        wasThrown,
        name !== '[[Prototype]]',
        this.listItemElement,
        this.linkifier,
        synthetic,
        this.path(),
      );
      this.valueElement = this.propertyValue.element;
    } else {
      this.valueElement = document.createElement('span');
      if (isOfEntries) {
        this.valueElement.className = 'value';
      } else if (this.property.getter) {
        const button = this.valueElement.createChild('span') as HTMLElement;
        button.textContent = i18nString(UIStrings.dots);
        makeGetterButton(button, () => this.#invokeGetter());
      } else {
        this.valueElement.className = 'object-value-unavailable';
        this.valueElement.textContent = i18nString(UIStrings.valueUnavailable);
        Tooltip.install(this.valueElement, i18nString(UIStrings.valueNotAccessibleToTheDebugger));
      }
    }
    // Without a short form, the ordinary value also stays while the row is open.
    this.expandedValueElement =
      value && !wasThrown && this.valueElement.textContent ? this.createExpandedValueElement(value, synthetic) : null;

    this.rowContainer = document.createElement('span');
    this.rowContainer.className = 'name-and-value';
    this.rowContainer.append(this.nameElement);
    if (!isOfEntries) {
      const separator = this.rowContainer.createChild('span', 'separator');
      separator.textContent = ': ';
      this.rowContainer.append(this.valueElement);
    }
    // The recorded changes belong to elements that are being replaced, so they are dropped and not
    // undone.
    this.highlightChanges = [];
    this.title = this.rowContainer;
    // The new row contains the ordinary value, so an open row has to swap in its short form again.
    this.showExpandedValueElement(this.expanded);
  }

  rowKey(): string {
    return this.property.name;
  }

  showDataOf(newer: ObjectPropertyTreeElement): void {
    // Not by the text that is shown, because it is only the beginning of a long one.
    const dataOf = ({value, getter}: RemoteObjectProperty) => [value?.type, value?.description, !getter];
    const before = dataOf(this.property);
    // Two properties count as the same if type, description and the presence of a getter agree. A
    // number that is still 5 keeps its elements; a value with an `objectId` is redrawn regardless,
    // because its content can differ under the same description.
    const isSame = dataOf(newer.property).every((each, index) => each === before[index]);
    this.property = newer.property;
    if (!isSame || newer.property.value?.objectId) {
      this.update();
    }
  }

  async #invokeGetter(): Promise<void> {
    // Also runs in the app: the owner is `this` and the getter function is the argument.
    // `Reflect.apply` works even if the getter has a `call` property of its own.
    function invokeGetter(this: unknown, getter: () => unknown): unknown {
      return Reflect.apply(getter, this, []);
    }
    // A property without a recorded owner has no object to run on, so the click has no effect.
    const owner = owners.get(this.property);
    if (owner) {
      const getter = RemoteObject.toCallArgument(this.property.getter);
      this.onInvokeGetterClick(await owner.callFunction(invokeGetter, [getter]));
    }
  }

  onInvokeGetterClick({object, wasThrown}: CallFunctionResult): void {
    if (object) {
      // The result is stored in the property itself, which turns the row with the button into one
      // with a value. If the getter threw, `wasThrown` goes along and keeps the row closed.
      // Children listed for an earlier value are discarded. Without a result the button remains.
      this.property.value = object;
      this.property.wasThrown = wasThrown;
      this.update();
      this.invalidateChildren();
      this.updateExpandable();
    }
  }

  /** An expanded row shows only a short description, because its content is listed below. */
  createExpandedValueElement(value: RemoteObject, isSyntheticProperty: boolean): HTMLElement | null {
    const {type, subtype, description = ''} = value;
    // Null means that the ordinary value stays in the open row. That holds for nodes, functions
    // and objects without a preview, among others.
    if (
      !value.hasChildren ||
      value.customPreview() ||
      subtype === 'node' ||
      type === 'function' ||
      (type === 'object' && !value.preview)
    ) {
      return null;
    }
    const element = document.createElement('span');
    element.className = `value object-value-${subtype || type}`;
    // The bare word "Object" tells nothing, so it is left out here and remains in the tooltip,
    // which also has the uncut text of long descriptions.
    element.textContent = description === 'Object' ? '' : trimMiddle(description, MAX_DESCRIPTION_LENGTH);
    Tooltip.install(element, description);
    if (!isSyntheticProperty) {
      appendMemoryIcon(element, value, this.path());
    }
    return element;
  }

  /** The expression that leads to the value from the object at the root of the tree. */
  path(): string {
    // The tooltip of the name doubles as the store of the path, so changing that tooltip changes
    // what is copied and what children build on.
    return this.nameElement.title;
  }

  updatePropertyPath(): void {
    Tooltip.install(this.nameElement, this.#computePath());
  }

  #computePath(): string {
    const {name, synthetic} = this.property;
    // A synthetic name isn't part of an expression. It stands alone, and paths of rows below it
    // start afresh.
    if (synthetic) {
      return name;
    }
    let parent = this.parent;
    // The runs of a long array are only a way to group rows and don't appear in an expression.
    while (parent instanceof ArrayGroupingTreeElement) {
      parent = parent.parent;
    }
    const parentPath =
      parent instanceof ObjectPropertyTreeElement && parent.nameElement && !parent.property.synthetic
        ? parent.path()
        : '';
    // Below `a`, the property 0 gives `a[0]`, and `b-c` below that gives `a[0]["b-c"]`. Private
    // names begin with a character that the pattern rejects, but are still written with a dot.
    if (this.property.private || IDENTIFIER.test(name)) {
      return parentPath ? `${parentPath}.${name}` : name;
    }
    return `${parentPath}[${ARRAY_INDEX.test(name) ? name : JSON.stringify(name)}]`;
  }

  // ---- Menu and search

  override handleEvent(event: Event): void {
    if (event.type === 'contextmenu') {
      this.contextMenuFired(event);
    } else {
      super.handleEvent(event);
    }
  }

  contextMenuFired(event: Event): void {
    const {symbol, value, synthetic} = this.property;
    // Values inside local JSON get additional items, for copying the value and for expanding.
    const isLocal = owners.get(this.property) instanceof LocalJSONObject;
    const contextMenu = new ContextMenu(event);
    contextMenu.appendApplicableItems(this);
    if (symbol) {
      contextMenu.appendApplicableItems(symbol);
    }
    if (value) {
      contextMenu.appendApplicableItems(value);
      appendMemoryItem(contextMenu, value, this.path());
      if (isLocal) {
        appendCopyValueItem(contextMenu, value);
      }
    }
    const path = this.path();
    if (!synthetic && path) {
      contextMenu
        .clipboardSection()
        .appendItem(i18nString(UIStrings.copyPropertyPath), () => void InspectorFrontendHostInstance.copyText(path), {
          jslogContext: 'copy-property-path',
        });
    }
    if (isLocal) {
      appendExpansionItems(contextMenu, this);
    }
    if (value) {
      this.propertyValue?.appendApplicableItems(event, contextMenu, value);
    }
    void contextMenu.show();
  }

  /** Whether anything was found. The values of objects aren't searched, since their own rows are. */
  setSearchRegex(regex: RegExp, additionalCssClassName?: string): boolean {
    // The old marks have to go first, because they changed the elements that are searched next.
    this.revertHighlightChanges();
    const className = [highlightedSearchResultClassName, additionalCssClassName].filter(Boolean).join(' ');
    const elements = [this.nameElement];
    if (this.property.value?.type !== 'object') {
      elements.push(this.valueElement);
    }
    // `matchAll` throws without the g flag, and y would only accept matches that follow each other
    // directly. The flags "iy" thus become "ig".
    const pattern = new RegExp(regex, `${regex.flags.replace(/[gy]/g, '')}g`);
    for (const element of elements) {
      const ranges = [...(element.textContent ?? '').matchAll(pattern)]
        .filter(([found]) => found)
        .map(match => ({offset: match.index, length: match[0].length}));
      highlightRangesWithStyleClass(element, ranges, className, this.highlightChanges);
    }
    return this.highlightChanges.length > 0;
  }

  revertHighlightChanges(): void {
    revertDomChanges(this.highlightChanges);
    this.highlightChanges = [];
  }

  // ---- Editing

  #isEditableValue(): boolean {
    const {value, writable, setter} = this.property;
    // An accessor property can be edited once it has a setter and a value, for instance after its
    // getter was run.
    return Boolean(value && !value.customPreview() && (writable || setter));
  }

  override ondblclick(event: Event): boolean {
    const target = event.target as Node;
    if (
      this.#isEditableValue() &&
      (this.valueElement.contains(target) || this.expandedValueElement?.contains(target))
    ) {
      this.startEditing();
    }
    return false;
  }

  override onenter(): boolean {
    if (!this.#isEditableValue()) {
      return false;
    }
    this.startEditing();
    return true;
  }

  startEditing(): void {
    // An edit needs a tree that allows it, a row that isn't locked and no edit already open here.
    if (this.prompt || !this.#tree()?.editable || this.readOnly) {
      return;
    }
    const {value} = this.property;
    const description = value?.description ?? '';
    // The text is evaluated as an expression later, so a string is offered as a quoted literal
    // with its special characters escaped.
    const text = value?.type === 'string' ? JSON.stringify(description) : description;
    // The notice serves as the initial text too. Leaving it untouched therefore cancels the edit,
    // and it isn't written as the value.
    const initialText = text.length > MAX_DESCRIPTION_LENGTH ? i18nString(UIStrings.stringIsTooLargeToEdit) : text;
    this.editableDiv = this.rowContainer.createChild('span', 'editable-div') as HTMLElement;
    this.editableDiv.textContent = initialText;

    this.setExpandable(false);
    this.listItemElement.classList.add('editing-sub-part');
    this.valueElement.classList.add('hidden');

    const commit = () => void this.editingCommitted(initialText);
    valueEditStarted(this, commit);
    this.prompt = new ObjectPropertyPrompt();
    const proxy = this.prompt.attachAndStartEditing(this.editableDiv, commit);
    proxy.classList.add('property-prompt');
    // With everything selected, typing replaces the old value.
    this.listItemElement.getComponentSelection()?.selectAllChildren(this.editableDiv);
    proxy.addEventListener('keydown', event => this.promptKeyDown(initialText, event));
  }

  promptKeyDown(initialText: string, event: KeyboardEvent): void {
    // During composition, Enter and Escape belong to the input method.
    if (event.isComposing) {
      return;
    }
    if (event.key === 'Enter') {
      // Consumed so that the tree doesn't act on the same key, where Enter would start an edit.
      event.consume(true);
      void this.editingCommitted(initialText);
    } else if (event.key === 'Escape') {
      event.consume(true);
      this.editingCancelled();
    }
  }

  async editingCommitted(initialText: string): Promise<void> {
    const text = this.prompt?.text();
    // Unchanged text is not evaluated. The description of an object, such as "Array(3)", is no
    // expression for that object and would give an error or another value.
    if (text === undefined || text === initialText) {
      this.editingCancelled();
      return;
    }
    // The old value stays hidden from here on; `applyExpression` then redraws the row, removes it
    // or has the parent list its rows again.
    this.editingEnded();
    try {
      await this.applyExpression(text);
    } finally {
      // In a `finally` block, so that a failed evaluation doesn't leave the edit registered and
      // hold up those who wait for it.
      valueEditEnded(this);
    }
  }

  editingCancelled(): void {
    // The same element is shown again here, as nothing is redrawn.
    this.valueElement.classList.remove('hidden');
    this.editingEnded();
    valueEditEnded(this);
  }

  editingEnded(): void {
    this.prompt?.detach();
    this.prompt = undefined;
    this.editableDiv?.remove();
    this.editableDiv = undefined;
    // Undoes the `setExpandable(false)` of `startEditing` according to the current value.
    this.updateExpandable();
    this.listItemElement.scrollLeft = 0;
    this.listItemElement.classList.remove('editing-sub-part');
    this.select();
  }

  /** Assigns what the expression gives, or deletes the property when there is none. A refusal leaves the old value. */
  async applyExpression(expression: string): Promise<void> {
    // Taken before the first await, since the row may have left its parent by the time the answers
    // arrive.
    const {property, parent} = this;
    const {JavaScriptREPL} = await import('./JavaScriptREPL.ts');
    const owner = owners.get(property);
    const literal = JavaScriptREPL.wrapObjectLiteral(expression.trim());
    const text = await withRunningNames(literal, owner ?? property.value);
    // Synthetic properties have their own way to be set and can't be deleted, so an empty text
    // merely restores the row.
    if (property.synthetic) {
      if (text && (await property.setSyntheticValue(text))) {
        await repopulate(parent, this);
      } else {
        this.update();
      }
      return;
    }

    // A symbol is itself the key; its displayed name would address a different, string-named
    // property.
    const name = RemoteObject.toCallArgument(property.symbol ?? property.name);
    const error = text ? await owner?.setPropertyValue(name, text) : await owner?.deleteProperty(name);
    // Without an owner the optional calls give undefined, which would look like success, so that
    // case is checked separately.
    if (!owner || error) {
      this.update();
    } else if (text) {
      // Its siblings may depend on it.
      await repopulate(parent, this);
    } else {
      parent?.removeChild(this);
    }
  }
}

/** The expression as the paused program's code would write it. */
async function withRunningNames(expression: string, object?: RemoteObject | null): Promise<string> {
  const {JavaScriptREPL} = await import('./JavaScriptREPL.ts');
  try {
    return object
      ? await JavaScriptREPL.substituteNames(expression, {debuggerModel: object.debuggerModel()})
      : expression;
  } catch {
    // Not every object belongs to a debugger, and the engine reports a syntax error better.
    return expression;
  }
}

/** What the rows below a node stand for, in their order. */
function listRows(
  treeNode: TreeElement,
  properties: RemoteObjectProperty[],
  internalProperties: readonly RemoteObjectProperty[] | null,
  skipProto: boolean,
  skipGettersAndSetters: boolean,
): RemoteObjectProperty[] {
  // The order is: entries, then the sorted properties, then getter and setter functions, then the
  // other internal properties. An own accessor x with both functions gives the row `x` among the
  // properties and, after the last of them, `get x` and `set x`.
  const entries = internalProperties?.find(isEntries);
  const listed = entries ? [entries] : [];

  const parentProperty = treeNode instanceof ObjectPropertyTreeElement ? treeNode.property : null;
  const accessors: RemoteObjectProperty[] = [];
  for (const property of properties.sort(compareProperties)) {
    if (!isDisplayableProperty(property, parentProperty)) {
      continue;
    }
    const {name, getter, setter} = property;
    // Inherited accessors don't get rows for their functions at this level.
    if (property.isOwn && !skipGettersAndSetters) {
      if (getter) {
        accessors.push(createAccessorProperty(`get ${name}`, getter));
      }
      if (setter) {
        accessors.push(createAccessorProperty(`set ${name}`, setter));
      }
    }
    if (hasRow(property)) {
      listed.push(property);
    }
  }
  for (const property of accessors) {
    listed.push(property);
  }
  for (const property of internalProperties ?? []) {
    // The entries already stand first, and the prototype is left out on request; other internal
    // properties are kept either way.
    if (property !== entries && !(skipProto && property.name === '[[Prototype]]')) {
      listed.push(property);
    }
  }
  return listed;
}

/** A property that can only be set is only listed with its setter. */
const hasRow = ({getter, setter}: RemoteObjectProperty): boolean => Boolean(getter || !setter);

const isEntries = ({name, synthetic}: RemoteObjectProperty): boolean => synthetic && name === '[[Entries]]';

/** The oldest logged objects are released, and then the program can't tell what they hold. */
function appendNoteIfReleased(treeElement: TreeElement): void {
  ObjectPropertyTreeElement.appendEmptyPlaceholderIfNeeded(treeElement, i18nString(UIStrings.valueUnavailable));
}

function rowAppender(owner?: RemoteObject, linkifier?: Linkifier) {
  return (treeNode: TreeElement, property: RemoteObjectProperty): TreeElement => {
    // Recorded before the row is appended, because attaching can expand a remembered row at once,
    // and a prototype row needs its owner to fill itself.
    ObjectPropertyTreeElement.setOwner(property, owner);
    const row = new ObjectPropertyTreeElement(property, linkifier);
    treeNode.appendChild(row);
    const {name, value} = property;
    // This row shows no value of its own, so it would look empty if it stayed closed.
    if (isEntries(property)) {
      row.setExpandable(true);
      row.expand();
    } else if (name === 'memories' && value?.className === 'Memories' && row.isExpandable()) {
      row.expand();
    }
    return row;
  };
}

/** A property for the row that shows the getter or setter function itself. */
function createAccessorProperty(name: string, accessor: RemoteObject): RemoteObjectProperty {
  return new RemoteObjectProperty(name, accessor, false, false, false, false, null, true);
}

function makeGetterButton(element: HTMLElement, onClick: () => Promise<void>): void {
  element.classList.add('object-value-calculate-value-button');
  Tooltip.install(element, i18nString(UIStrings.invokePropertyGetter));
  element.addEventListener('click', event => {
    // Clicking a row toggles it, and the click on the button must not do that as well.
    event.consume();
    void onClick();
  });
}

async function repopulate(parent: LimitedList | null, editedRow: ObjectPropertyTreeElement): Promise<void> {
  // Must come first: the edit would otherwise still count as open while the wait below is for
  // edits in the parent to end, this one included.
  valueEditEnded(editedRow);
  if (parent) {
    // Read while the row is still in place; after `invalidateChildren` its position would be lost.
    parent.furtherRowCount = parent.indexOfChild(editedRow);
    await valueEditsIn(parent);
    parent.invalidateChildren();
    await parent.populateIfNeeded();
  }
}
