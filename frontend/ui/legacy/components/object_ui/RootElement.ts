/*
 * Represents the top row of an object's tree and reads the object's properties when the row is
 * populated. The constructor merely stores what that later read needs, so the fields may still
 * change until `onpopulate` hands them to `ObjectPropertyTreeElement.populate`. Expanding and
 * collapsing is mirrored as a class on the tree's own element, and the context menu offers actions
 * for the whole object.
 */
import {LocalJSONObject, type RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {type ObjectPropertiesTree, ObjectPropertyTreeElement, PropertyListMode} from './ObjectPropertyTreeElement.ts';
import {appendCopyValueItem, appendExpansionItems} from './objectMenuItems.ts';

/** The row of a whole object. Without a title, it shows what is slotted into the tree's host element. */
export class RootElement extends TreeElement {
  override toggleOnClick = true;
  object: RemoteObject;
  readonly linkifier?: Linkifier;
  readonly emptyPlaceholder?: string | null;
  readonly propertiesMode: PropertyListMode;
  readonly extraProperties: readonly RemoteObjectProperty[];
  targetObject: RemoteObject;
  /**
   * Set by `renewRow` just before it calls `onpopulate`, so that a list which had been lengthened
   * is read again with as many rows, up to a fixed maximum.
   */
  furtherRowCount?: number;

  constructor(
    object: RemoteObject,
    linkifier?: Linkifier,
    emptyPlaceholder?: string | null,
    propertiesMode: PropertyListMode = PropertyListMode.OwnWithPrototypeAccessors,
    extraProperties: readonly RemoteObjectProperty[] = [],
    targetObject: RemoteObject = object,
  ) {
    super(document.createElement('slot'), true);
    this.object = object;
    this.linkifier = linkifier;
    this.emptyPlaceholder = emptyPlaceholder;
    this.propertiesMode = propertiesMode;
    this.extraProperties = extraProperties;
    this.targetObject = targetObject;
    this.listItemElement.classList.add('object-properties-section-root-element');
    this.listItemElement.addEventListener('contextmenu', event => this.onContextMenu(event));
  }

  override onexpand(): void {
    this.treeOutline?.element.classList.add('expanded');
  }

  override oncollapse(): void {
    this.treeOutline?.element.classList.remove('expanded');
  }

  override ondblclick(): boolean {
    return true;
  }

  onContextMenu(event: Event): void {
    const {object} = this;
    const contextMenu = new ContextMenu(event);
    contextMenu.appendApplicableItems(object);
    // A local object holds its value here, so it can be copied without asking the runtime.
    if (object instanceof LocalJSONObject) {
      appendCopyValueItem(contextMenu, object);
    }
    appendExpansionItems(contextMenu, this);
    void contextMenu.show();
  }

  override async onpopulate(): Promise<void> {
    const tree: ObjectPropertiesTree | null = this.treeOutline;
    // While the row is in no tree, there is no `skipsPrototype` to read, and the prototype is not
    // skipped. This happens in `renewRow`, which populates rows outside a tree.
    await ObjectPropertyTreeElement.populate(this, this.object, tree?.skipsPrototype ?? false, false, {
      linkifier: this.linkifier,
      emptyPlaceholder: this.emptyPlaceholder,
      mode: this.propertiesMode,
      extraProperties: this.extraProperties,
      targetValue: this.targetObject,
      furtherRowCount: this.furtherRowCount,
    });
  }
}
