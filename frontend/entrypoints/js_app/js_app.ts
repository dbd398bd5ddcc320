/*
 * Entry page for JavaScript runtimes: registrations and the connecting runnable come first,
 * because constructing `MainImpl` starts the boot.
 */
import '#core/dom_extension/dom_extension.ts';
import '../../Images/Images.ts';
import {registerEarlyInitializationRunnable} from '#core/common/registration/Runnable.ts';
import {MainImpl} from '../main/MainImpl.ts';
import {JsMainImpl} from './JsMainImpl.ts';
import {register} from './registrations.ts';

register();
registerEarlyInitializationRunnable(JsMainImpl.instance);
new MainImpl();
