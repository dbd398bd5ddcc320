/** What has happened to one node since its row was last drawn. */
export class UpdateRecord {
  readonly #modifiedAttributes = new Set<string>();
  readonly #removedAttributes = new Set<string>();
  #hasChangedChildren = false;
  #hasRemovedChildren = false;
  #charDataModified = false;

  attributeModified(name: string): void {
    // The latest change wins, and a name is in at most one of the two sets: removing "class" and
    // then setting it again leaves it only among the modified ones.
    this.#removedAttributes.delete(name);
    this.#modifiedAttributes.add(name);
  }

  attributeRemoved(name: string): void {
    this.#modifiedAttributes.delete(name);
    this.#removedAttributes.add(name);
  }

  nodeInserted(): void {
    this.#hasChangedChildren = true;
  }

  /**
   * A removal also counts as a change of the children, so hasRemovedChildren() implies
   * hasChangedChildren(). Nothing here resets a flag, so a freshly drawn row needs a new record.
   */
  nodeRemoved(): void {
    this.#hasChangedChildren = true;
    this.#hasRemovedChildren = true;
  }

  charDataModified(): void {
    this.#charDataModified = true;
  }

  childrenModified(): void {
    this.#hasChangedChildren = true;
  }

  isAttributeModified(name: string): boolean {
    return this.#modifiedAttributes.has(name);
  }

  hasRemovedAttributes(): boolean {
    return this.#removedAttributes.size > 0;
  }

  isCharDataModified(): boolean {
    return this.#charDataModified;
  }

  hasChangedChildren(): boolean {
    return this.#hasChangedChildren;
  }

  hasRemovedChildren(): boolean {
    return this.#hasRemovedChildren;
  }
}
