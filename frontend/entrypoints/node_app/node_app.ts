import '#core/dom_extension/dom_extension.ts';
import '../../Images/Images.ts';
import {registerEarlyInitializationRunnable} from '#core/common/registration/Runnable.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability} from '#core/sdk/target/Target.ts';
import {MainImpl} from '../main/MainImpl.ts';
import {NodeChildTargetManager} from './NodeChildTargetManager.ts';
import {NodeMainImpl} from './NodeMainImpl.ts';
import {register} from './registrations.ts';

register();
// The browser has no log of its own. It takes over those of the processes that have ended.
SDKModel.register(ConsoleModel, {capabilities: 0, autostart: true});
SDKModel.register(NodeChildTargetManager, {capabilities: Capability.TARGET, autostart: true});
registerEarlyInitializationRunnable(NodeMainImpl.instance);
new MainImpl();
