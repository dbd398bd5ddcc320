/**
 * Reports how far a piece of work has come, and lets several sub-tasks share one such report. A
 * change to a child's work or total makes the composite recompute the weighted sum and send it to
 * the parent. Titles go straight to the parent and cancellation is read from it, so one cancel
 * reaches every child.
 */
export interface Progress {
  setTotalWork(totalWork: number): void;
  setTitle(title: string): void;
  setWorked(worked: number, title?: string): void;
  incrementWorked(worked?: number): void;
  done(): void;
  isCanceled(): boolean;
}

/**
 * Splits one progress among sub-tasks. The parent shows the weighted sum of their fractions and is done when all of
 * them are.
 */
export class CompositeProgress {
  readonly parent: Progress;
  readonly #children: SubProgress[] = [];
  #childrenDone = 0;

  constructor(parent: Progress) {
    this.parent = parent;
    // The total is 1 because update() sends a fraction, not a count of steps.
    parent.setTotalWork(1);
    parent.setWorked(0);
  }

  createSubProgress(weight = 1): SubProgress {
    const child = new SubProgress(this, weight);
    this.#children.push(child);
    return child;
  }

  childDone(): void {
    // Compares with the children created so far, so create them all before the last of them
    // finishes.
    if (++this.#childrenDone === this.#children.length) {
      this.parent.done();
    }
  }

  update(): void {
    let totalWeight = 0;
    let done = 0;
    for (const child of this.#children) {
      totalWeight += child.getWeight();
      // A child without a total still adds its weight but no progress, which also avoids dividing
      // by zero. With weights 1 and 3 at 0 of 10 and 1 of 2, the parent gets 1.5 / 4 = 0.375.
      if (child.getTotalWork()) {
        done += (child.getWeight() * child.getWorked()) / child.getTotalWork();
      }
    }
    this.parent.setWorked(totalWeight ? done / totalWeight : 0);
  }
}

export class SubProgress implements Progress {
  readonly #composite: CompositeProgress;
  readonly #weight: number;
  #worked = 0;
  #totalWork = 0;
  #isDone = false;

  constructor(composite: CompositeProgress, weight = 1) {
    this.#composite = composite;
    this.#weight = weight;
  }

  isCanceled(): boolean {
    return this.#composite.parent.isCanceled();
  }

  setTitle(title: string): void {
    this.#composite.parent.setTitle(title);
  }

  done(): void {
    // A second count for the same child could finish the parent while a sibling still works.
    if (this.#isDone) {
      return;
    }
    this.#isDone = true;
    // Fills up this child's share first, so that the parent shows it before it may be told that
    // all is done.
    this.setWorked(this.#totalWork);
    this.#composite.childDone();
  }

  setTotalWork(totalWork: number): void {
    this.#totalWork = totalWork;
    this.#composite.update();
  }

  setWorked(worked: number, title?: string): void {
    this.#worked = worked;
    if (title !== undefined) {
      this.setTitle(title);
    }
    this.#composite.update();
  }

  incrementWorked(worked?: number): void {
    this.setWorked(this.#worked + (worked || 1));
  }

  getWeight(): number {
    return this.#weight;
  }

  getWorked(): number {
    return this.#worked;
  }

  getTotalWork(): number {
    return this.#totalWork;
  }
}

/** Passes everything on to another progress, and calls back when the work is done. */
export class ProgressProxy implements Progress {
  readonly #delegate: Progress | null | undefined;
  readonly #doneCallback: (() => void) | undefined;

  constructor(delegate?: Progress | null, doneCallback?: () => void) {
    this.#delegate = delegate;
    this.#doneCallback = doneCallback;
  }

  isCanceled(): boolean {
    return this.#delegate?.isCanceled() ?? false;
  }

  setTitle(title: string): void {
    this.#delegate?.setTitle(title);
  }

  done(): void {
    this.#delegate?.done();
    // Runs after the delegate's done(), and again if done() is repeated: unlike SubProgress, the
    // proxy keeps no flag.
    this.#doneCallback?.();
  }

  setTotalWork(totalWork: number): void {
    this.#delegate?.setTotalWork(totalWork);
  }

  setWorked(worked: number, title?: string): void {
    this.#delegate?.setWorked(worked, title);
  }

  incrementWorked(worked?: number): void {
    this.#delegate?.incrementWorked(worked);
  }
}
