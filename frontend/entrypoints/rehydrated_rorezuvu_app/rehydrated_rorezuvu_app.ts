/*
 * Registers the trace viewer's modules, then starts the workbench on them.
 */
import '#core/dom_extension/dom_extension.ts';
import '../../Images/Images.ts';
import {MainImpl} from '../main/MainImpl.ts';
import {register} from './registrations.ts';

register();
new MainImpl();
