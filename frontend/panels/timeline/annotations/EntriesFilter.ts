/*
 * Keeps two sets over the call trees of a trace: the entries hidden by the user, and the visible
 * entries that carry an arrow for them. applyFilterAction changes both together, while
 * findPossibleActions tells which actions would make sense for an entry. Saved state is put back
 * by setHiddenAndExpandableEntries, which takes both sets as given and does not derive one from
 * the other.
 */
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {SamplesIntegrator} from '#models/trace/helpers/SamplesIntegrator.ts';
import type {TraceEntryNode} from '#models/trace/helpers/TreeHelpers.ts';
import {type Event, isProfileCall} from '#models/trace/types/Events.ts';
import {entryIsVisibleInTimeline} from '../tracks/AppenderUtils.ts';

export type FilterAction =
  'MERGE_FUNCTION' | 'COLLAPSE_FUNCTION' | 'COLLAPSE_REPEATING_DESCENDANTS' | 'RESET_CHILDREN' | 'UNDO_ALL_ACTIONS';

export type PossibleFilterActions = Record<FilterAction, boolean>;

/** Breadth first. */
function descendantsOf(node: TraceEntryNode | undefined): Event[] {
  const queue = [...(node?.children ?? [])];
  // The loop also visits the nodes pushed while it runs, so the array serves as queue and result
  // at once.
  for (const {children} of queue) {
    for (const child of children) {
      queue.push(child);
    }
  }
  return queue.map(({entry}) => entry);
}

/**
 * Sampled calls match by call frame. Any other pair, mixed ones included, matches by event name.
 */
function repeats(outer: Event, inner: Event): boolean {
  return isProfileCall(outer) && isProfileCall(inner)
    ? SamplesIntegrator.framesAreEqual(outer.callFrame, inner.callFrame)
    : outer.name === inner.name;
}

/** Which entries of a trace's call trees the user has hidden, and which visible ones show an arrow for that. */
export class EntriesFilter {
  readonly #trace: ParsedTrace;
  readonly #invisible = new Set<Event>();
  readonly #expandable = new Set<Event>();

  constructor(parsedTrace: ParsedTrace) {
    this.#trace = parsedTrace;
  }

  #nodeOf(entry: Event): TraceEntryNode | undefined {
    // Sampled entries are looked up first, then those of the renderer. An entry in neither has no
    // node and so counts as having no descendants.
    return this.#trace.Samples.entryToNode.get(entry) ?? this.#trace.Renderer.entryToNode.get(entry);
  }

  /** In the order in which they were hidden. */
  invisibleEntries(): ReadonlySet<Event> {
    return this.#invisible;
  }

  expandableEntries(): ReadonlySet<Event> {
    return this.#expandable;
  }

  entryIsInvisible(entry: Event): boolean {
    return this.#invisible.size > 0 && this.#invisible.has(entry);
  }

  isEntryExpandable(entry: Event): boolean {
    return this.#expandable.size > 0 && this.#expandable.has(entry);
  }

  setHiddenAndExpandableEntries(hidden: readonly Event[], expandable: readonly Event[]): void {
    this.#hide(hidden);
    for (const entry of expandable) {
      this.#expandable.add(entry);
    }
  }

  findHiddenDescendantsAmount(entry: Event): number {
    return descendantsOf(this.#nodeOf(entry)).filter(descendant => this.#invisible.has(descendant)).length;
  }

  findPossibleActions(entry: Event): PossibleFilterActions {
    const node = this.#nodeOf(entry);
    const descendants = descendantsOf(node);
    const visible = descendants.filter(descendant => !this.#invisible.has(descendant));
    // A root has no parent to carry an arrow, so it cannot be merged. The other actions depend on
    // what is hidden now: collapsing needs a visible descendant, resetting a hidden one.
    return {
      MERGE_FUNCTION: Boolean(node?.parent),
      COLLAPSE_FUNCTION: visible.length > 0,
      COLLAPSE_REPEATING_DESCENDANTS: visible.some(descendant => repeats(entry, descendant)),
      RESET_CHILDREN: visible.length < descendants.length,
      UNDO_ALL_ACTIONS: node !== undefined && this.#invisible.size > 0,
    };
  }

  applyFilterAction({type, entry}: {type: FilterAction; entry: Event}): ReadonlySet<Event> {
    if (type === 'UNDO_ALL_ACTIONS') {
      this.#invisible.clear();
      this.#expandable.clear();
    } else if (type === 'RESET_CHILDREN') {
      this.#resetChildren(entry);
    } else if (type === 'MERGE_FUNCTION') {
      // Only the entry itself disappears. Its children stay visible, and the arrow goes to the
      // nearest ancestor that can show it.
      this.#hide([entry]);
      this.#markExpandable(this.firstVisibleParentEntryForEntry(entry));
    } else {
      const hidden = descendantsOf(this.#nodeOf(entry)).filter(
        descendant => type === 'COLLAPSE_FUNCTION' || repeats(entry, descendant),
      );
      this.#hide(hidden);
      // Without anything to hide there must be no arrow either.
      this.#markExpandable(hidden.length ? entry : null);
    }
    return this.#invisible;
  }

  firstVisibleParentEntryForEntry(entry: Event): Event | null {
    let parent = this.#nodeOf(entry)?.parent;
    // Skips ancestors that are hidden or not drawn in the timeline, since nobody would see an
    // arrow on them.
    while (parent && (this.#invisible.has(parent.entry) || !entryIsVisibleInTimeline(parent.entry, this.#trace))) {
      parent = parent.parent;
    }
    return parent?.entry ?? null;
  }

  /** Shows the entry again, together with everything that was hidden under the same arrow. */
  revealEntry(entry: Event): void {
    let node = this.#nodeOf(entry);
    // Climbs to the nearest entry with an arrow, starting with the entry itself. If there is none,
    // it ends at the root, and the whole tree is reset.
    while (node?.parent && !this.#expandable.has(node.entry)) {
      node = node.parent;
    }
    if (node) {
      this.#resetChildren(node.entry);
    }
  }

  #hide(entries: readonly Event[]): void {
    for (const entry of entries) {
      this.#invisible.add(entry);
    }
  }

  /** The arrow of an outer entry replaces the arrows inside it. */
  #markExpandable(entry: Event | null): void {
    if (entry) {
      this.#expandable.add(entry);
      for (const descendant of descendantsOf(this.#nodeOf(entry))) {
        this.#expandable.delete(descendant);
      }
    }
  }

  #resetChildren(entry: Event): void {
    // Shows the descendants and drops their arrows, but leaves the entry itself hidden if it was.
    this.#expandable.delete(entry);
    for (const descendant of descendantsOf(this.#nodeOf(entry))) {
      this.#invisible.delete(descendant);
      this.#expandable.delete(descendant);
    }
  }
}
