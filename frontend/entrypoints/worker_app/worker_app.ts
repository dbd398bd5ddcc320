/*
 * Starts the frontend for a service worker. Registrations and the early connection step have to be
 * in place before the main object is created, as it sets the startup going.
 */
import '#core/dom_extension/dom_extension.ts';
import '../../Images/Images.ts';
import {registerEarlyInitializationRunnable} from '#core/common/registration/Runnable.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {MainImpl} from '../main/MainImpl.ts';
import {register} from './registrations.ts';
import {WorkerMainImpl} from './WorkerMainImpl.ts';

register();
// Passed as a function, so the instance isn't created yet.
registerEarlyInitializationRunnable(WorkerMainImpl.instance);
ChildTargetManager.install();
Object.assign(globalThis, {runtime: Runtime.instance({forceNew: true})});
new MainImpl();
