/*
 * Finds, for an object of any class, the code that can make a link to it. Registrations wait in a
 * module-level list, and a linkifier is loaded only when a link is requested.
 */
import type {ContextType} from './Revealer.ts';

export interface Options {
  tooltip?: string;
  preventKeyboardFocus?: boolean;
}

export interface LinkifierRegistration {
  /** The classes that this linkifier makes links for; all when absent. */
  contextTypes?: () => readonly ContextType[];
  loadLinkifier(): Promise<{linkify(object: object, options?: Options): Promise<Node> | Node}>;
}

const registeredLinkifiers: LinkifierRegistration[] = [];

export function registerLinkifier(registration: LinkifierRegistration): void {
  registeredLinkifiers.push(registration);
}

export function getApplicableRegisteredlinkifiers(object: unknown): LinkifierRegistration[] {
  // `contextTypes` is called anew at each lookup, and subclasses of a listed class match too.
  return registeredLinkifiers.filter(
    ({contextTypes}) => !contextTypes || contextTypes().some(contextType => object instanceof contextType),
  );
}

/** Makes links to objects without knowing the panels that show them. */
export class Linkifier {
  static async linkify(object: object | null | undefined, options?: Options): Promise<Node> {
    if (!object) {
      throw new Error(`Can't linkify ${object}`);
    }
    // The first match in registration order wins, so a linkifier without `contextTypes` hides
    // those registered after it.
    const [registration] = getApplicableRegisteredlinkifiers(object);
    if (!registration) {
      throw new Error(`No linkifiers registered for object ${object}`);
    }
    const linkifier = await registration.loadLinkifier();
    return linkifier.linkify(object, options);
  }
}
