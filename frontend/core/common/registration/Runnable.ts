/**
 * Holds start-up work in two module-level registries: early work as factories in registration
 * order, late work as loaders under unique ids, so that it can be withdrawn before it is fetched.
 * Reading either registry runs nothing and removes nothing.
 */
export interface Runnable {
  run(): Promise<void>;
}

export interface LateInitializationRunnable {
  id: string;
  loadRunnable(): Promise<Runnable>;
}

const earlyRunnables: Array<() => Runnable> = [];
const lateRunnables = new Map<string, LateInitializationRunnable>();

export function registerEarlyInitializationRunnable(factory: () => Runnable): void {
  earlyRunnables.push(factory);
}

export function earlyInitializationRunnables(): ReadonlyArray<() => Runnable> {
  return earlyRunnables;
}

/** For what may wait until the page is up. */
export function registerLateInitializationRunnable(registration: LateInitializationRunnable): void {
  // Without this check, `Map.set` would silently replace the earlier registration.
  if (lateRunnables.has(registration.id)) {
    throw new Error(`Duplicate late Initializable runnable id '${registration.id}'`);
  }
  lateRunnables.set(registration.id, registration);
}

/** Whether there was one with this id. */
export function maybeRemoveLateInitializationRunnable(id: string): boolean {
  return lateRunnables.delete(id);
}

export function lateInitializationRunnables(): Array<LateInitializationRunnable['loadRunnable']> {
  // The loaders are handed out detached from their registrations, so they can't rely on `this`.
  return [...lateRunnables.values()].map(({loadRunnable}) => loadRunnable);
}
