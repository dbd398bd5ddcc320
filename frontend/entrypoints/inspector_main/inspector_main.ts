import {registerEarlyInitializationRunnable} from '#core/common/registration/Runnable.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {InspectorMainImpl} from './InspectorMainImpl.ts';

/** Has the start-up open the main connection, and attaches what the backend tells of beside the main target. */
export function install(): void {
  registerEarlyInitializationRunnable(InspectorMainImpl.instance);
  ChildTargetManager.install();
}
