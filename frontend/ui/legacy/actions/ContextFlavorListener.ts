export interface ContextFlavorListener<T = unknown> {
  /** Called after the flavor has changed, with the new one or null. */
  flavorChanged(object: T | null): void;
}
