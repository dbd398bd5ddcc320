/*
 * Starts the frontend for a browser page: registrations first, then the global runtime, then the
 * main object.
 */
import '#core/dom_extension/dom_extension.ts';
import '../../Images/Images.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {MainImpl} from '../main/MainImpl.ts';
import {register} from './registrations.ts';

register();
Object.assign(globalThis, {runtime: Runtime.instance({forceNew: true})});
new MainImpl();
