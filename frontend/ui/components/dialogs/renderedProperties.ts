import {scheduleRender} from '../helpers/ScheduledRender.ts';

interface Renderable extends HTMLElement {
  render(): void;
}

/**
 * Gives the elements of a class the properties that it declares, with these values at first. Setting one schedules a
 * render.
 */
export function addRenderedProperties<T extends Renderable, K extends keyof T>(
  type: {readonly prototype: T},
  defaults: Pick<T, K>,
): void {
  for (const name of Object.keys(defaults) as K[]) {
    const values = new WeakMap<T, T[K]>();
    Object.defineProperty(type.prototype, name, {
      get(this: T): T[K] {
        return values.has(this) ? values.get(this)! : defaults[name];
      },
      set(this: T, value: T[K]): void {
        values.set(this, value);
        void scheduleRender(this, this.render);
      },
    });
  }
}
