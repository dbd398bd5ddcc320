/*
 * Starts the application with a fresh Runtime. Importing the test runner module has already begun
 * to observe targets by the time MainImpl is constructed.
 */
import '#core/dom_extension/dom_extension.ts';
import '../Images/Images.ts';
import '../application_tokens.css';
import '../design_system_tokens.css';
import {Runtime} from '#core/root/Runtime.ts';
import {MainImpl} from '#entrypoints/main/MainImpl.ts';
import {register} from '#entrypoints/rorezuvu_app/registrations.ts';
import * as testRunnerModule from './test_runner/test_runner.ts';

register();
Object.assign(globalThis, {runtime: Runtime.instance({forceNew: true}), testRunnerModule});
new MainImpl();
