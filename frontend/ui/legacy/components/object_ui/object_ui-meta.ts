/*
 * Registers the renderer for remote objects and imports its code only when it is asked for.
 */
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {registerRenderer} from '#ui/legacy/tree/Renderer.ts';

export function register(): void {
  registerRenderer({
    contextTypes: () => [RemoteObject],
    loadRenderer: async () => {
      const {Renderer} = await import('./Renderer.ts');
      return Renderer.instance();
    },
  });
}
