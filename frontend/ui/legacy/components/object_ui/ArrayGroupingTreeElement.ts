/*
 * Shows a long array in the tree as collapsed runs instead of thousands of rows. Filling a node
 * asks for the ranges between two indexes and adds either a nested run for each or, once they are
 * few enough, the rows themselves. An opened run fills itself in the same way, one level deeper.
 * All levels share one reader, so an array that had to be loaded whole is loaded only once.
 */
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {ArrayElements, bucketThreshold, type IndexRange} from './ArrayElements.ts';
import type {ObjectPropertyTreeElement} from './ObjectPropertyTreeElement.ts';
import {compareProperties} from './propertyOrder.ts';
import {InitialVisibleChildrenLimit} from './RemainingRowsTreeElement.ts';

/** What all levels of a long array have in common. */
interface GroupedArray {
  object: RemoteObject;
  elements: ArrayElements;
  linkifier?: Linkifier;
  /** The class of the rows. It is passed as a parameter, because its module imports this one. */
  Row: typeof ObjectPropertyTreeElement;
}

/** A collapsed run of a long array's elements, "[100 … 199]". It holds elements or smaller runs. */
export class ArrayGroupingTreeElement extends TreeElement {
  override toggleOnClick = true;
  readonly fromIndex: number;
  readonly toIndex: number;
  /** How many elements there are in the run. */
  readonly propertyCount: number;
  /**
   * Not readonly, because showDataOf() replaces it.
   */
  #array: GroupedArray;

  constructor(array: GroupedArray, [fromIndex, toIndex, propertyCount]: IndexRange) {
    super(`[${fromIndex} \u2026 ${toIndex}]`, true);
    this.#array = array;
    this.fromIndex = fromIndex;
    this.toIndex = toIndex;
    this.propertyCount = propertyCount;
  }

  /** Fills a node with the runs of an array's elements and with its other properties. */
  static async populateArray(
    treeNode: TreeElement,
    object: RemoteObject,
    fromIndex: number,
    toIndex: number,
    linkifier: Linkifier | undefined,
    Row: typeof ObjectPropertyTreeElement,
  ): Promise<void> {
    const elements = new ArrayElements(object);
    await ArrayGroupingTreeElement.populateRanges(treeNode, {object, elements, linkifier, Row}, fromIndex, toIndex);
    // This has to come after the ranges: if they had to load the whole array, its other properties
    // are already at hand.
    const {properties, internalProperties} = await elements.others();
    if (properties) {
      Row.populateWithProperties(
        treeNode,
        properties,
        internalProperties,
        false,
        false,
        object,
        linkifier,
        null,
        InitialVisibleChildrenLimit,
      );
    }
  }

  static async populateRanges(
    treeNode: TreeElement,
    array: GroupedArray,
    fromIndex: number,
    toIndex: number,
  ): Promise<void> {
    const ranges = await array.elements.ranges(fromIndex, toIndex);
    for (const range of ranges) {
      const [first, last] = range;
      // A single range covers all there is, at most 100 elements, and a run for it would only
      // contain itself again. A lone element needs no run either.
      if (ranges.length === 1 || first === last) {
        await ArrayGroupingTreeElement.populateAsFragment(treeNode, array, first, last);
      } else {
        treeNode.appendChild(new ArrayGroupingTreeElement(array, range));
      }
    }
  }

  static async populateAsFragment(
    treeNode: TreeElement,
    {object, elements, linkifier, Row}: GroupedArray,
    fromIndex: number,
    toIndex: number,
  ): Promise<void> {
    const properties = await elements.elements(fromIndex, toIndex);
    for (const property of properties.sort(compareProperties)) {
      // The owner is the array itself, not the temporary object into which the elements were
      // picked.
      Row.setOwner(property, object);
      const row = new Row(property, linkifier);
      row.readOnly = true;
      treeNode.appendChild(row);
    }
  }

  /**
   * The title consists of both bounds, so a run keeps its key as long as these stay the same.
   */
  rowKey(): string {
    return this.titleAsText();
  }

  /**
   * Later reads go to the newer array. Rows that already exist aren't touched here.
   */
  showDataOf(newer: ArrayGroupingTreeElement): void {
    this.#array = newer.#array;
  }

  override async onpopulate(): Promise<void> {
    // A run of 10,000 is split into 100 runs of 100. Each of these comes back as a single range
    // and so turns into rows. The methods can be called detached, because they name the class
    // instead of using "this".
    const populate =
      this.propertyCount >= bucketThreshold
        ? ArrayGroupingTreeElement.populateRanges
        : ArrayGroupingTreeElement.populateAsFragment;
    await populate(this, this.#array, this.fromIndex, this.toIndex);
  }

  override onattach(): void {
    this.listItemElement.classList.add('object-properties-section-name');
  }
}
