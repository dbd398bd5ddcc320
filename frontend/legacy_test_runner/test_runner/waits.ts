/*
 * Turns events and newly added targets into promises for the first match. An event from before the
 * call is not seen, so a scenario should begin waiting before it triggers the action. The waits
 * for targets and files look first at what already exists. None of them has a time limit: without
 * a match the promise stays pending.
 */
import type {EventTarget, EventTargetEvent} from '#core/common/events/EventTarget.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {projectTypes, WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

/** Gives the data of the next such event that meets the condition. */
export function waitForEvent<Events, Name extends keyof Events>(
  name: Name,
  eventTarget: EventTarget<Events>,
  isWanted: (data: Events[Name]) => boolean = () => true,
): Promise<Events[Name]> {
  return new Promise(resolve => {
    const listener = (event: EventTargetEvent<unknown, Events>) => {
      const data = event.data as Events[Name];
      if (isWanted(data)) {
        // Events that don't match leave the listener in place; the first match removes it, so
        // later ones aren't tested.
        eventTarget.removeEventListener(name, listener as never);
        resolve(data);
      }
    };
    eventTarget.addEventListener(name, listener as never);
  });
}

/** Returns a matching target, or waits for the next one. */
export function waitForTarget(isWanted: (target: Target) => boolean = () => true): Promise<Target> {
  const manager = TargetManager.instance();
  const existing = manager.targets().find(isWanted);
  if (existing) {
    return Promise.resolve(existing);
  }
  return new Promise(resolve => {
    const observer = {
      targetAdded(target: Target) {
        if (isWanted(target)) {
          manager.unobserveTargets(observer);
          resolve(target);
        }
      },
      targetRemoved() {},
    };
    manager.observeTargets(observer);
  });
}

/** Without the end of a URL, only a file that is yet to come. */
export async function waitForUISourceCode(urlSuffix?: string, projectType?: string): Promise<UISourceCode> {
  const isWanted = (file: UISourceCode) => {
    const type = file.project().type();
    const hasType = projectType ? type === projectType : type !== projectTypes.Service;
    // The ending is compared as plain text: 'a.js' also accepts a URL that ends in 'data.js',
    // while '/a.js' doesn't. Files of service projects match only if `projectType` asks for them.
    return hasType && (!urlSuffix || file.url().endsWith(urlSuffix));
  };
  const workspace = WorkspaceImpl.instance();
  const existing = urlSuffix ? workspace.uiSourceCodes().find(isWanted) : undefined;
  // Nothing is awaited between the lookup and adding the listener, so no file can slip in
  // unnoticed between the two.
  return existing ?? (await waitForEvent('UISourceCodeAdded', workspace, isWanted));
}
