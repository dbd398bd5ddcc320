/*
 * Holds a snapshot of the offered actions by id and answers which of them apply to a context. The
 * shared instance is made on first use, so a later registration or setting change shows up only in
 * a registry made anew.
 */
import {type Action, getRegisteredActionExtensions, reset} from './ActionRegistration.ts';
import {Context} from './Context.ts';

let registryInstance: ActionRegistry | null = null;

/** The actions that were offered when the registry was made. */
export class ActionRegistry {
  readonly #actions = new Map<string, Action>();

  private constructor() {
    for (const action of getRegisteredActionExtensions()) {
      // The `Action` objects belong to the registrations, so a new registry finds their enabled
      // and toggled states unchanged.
      this.#actions.set(action.id(), action);
      // An action without a delegate loader stays listed but is never applicable unless someone
      // enables it again.
      if (!action.canInstantiate()) {
        action.setEnabled(false);
      }
    }
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): ActionRegistry {
    if (!registryInstance || forceNew) {
      registryInstance = new ActionRegistry();
    }
    return registryInstance;
  }

  static removeInstance(): void {
    registryInstance = null;
  }

  /** Forgets the registry and all registrations. */
  static reset(): void {
    ActionRegistry.removeInstance();
    reset();
  }

  availableActions(): Action[] {
    return this.applicableActions([...this.#actions.keys()], Context.instance());
  }

  actions(): Action[] {
    return [...this.#actions.values()];
  }

  /** Returns those of the actions that are enabled and apply to the context's current flavors. */
  applicableActions(actionIds: readonly string[], context: Context): Action[] {
    const flavors = context.flavors();
    // The result keeps the order of the ids given, and unknown ids drop out.
    return actionIds
      .map(id => this.#actions.get(id))
      .filter((action): action is Action => {
        if (!action?.enabled()) {
          return false;
        }
        const types = action.contextTypes();
        // No list means the action applies everywhere; an empty one means nowhere.
        return !types || types.some(type => type && flavors.has(type));
      });
  }

  hasAction(actionId: string): boolean {
    return this.#actions.has(actionId);
  }

  getAction(actionId: string): Action {
    const action = this.#actions.get(actionId);
    if (!action) {
      throw new Error(`Cannot find registered action with ID '${actionId}'`);
    }
    return action;
  }
}
