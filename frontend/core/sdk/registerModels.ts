import {IssuesModel} from './IssuesModel.ts';
import {LogModel} from './LogModel.ts';
import {SDKModel} from './SDKModel.ts';
import {Capability} from './Target.ts';

/**
 * The models that a target can have. The order is behaviour: it is the order in which a new target sends its first
 * commands. Backends send what an app has logged right after their reply to `Runtime.enable`; the console listens once
 * the resource tree has answered, which therefore must be asked for before.
 */
export function registerModels(): void {
  SDKModel.register(LogModel, {capabilities: Capability.LOG, autostart: true});
  SDKModel.register(IssuesModel, {capabilities: Capability.AUDITS, autostart: false});
}
