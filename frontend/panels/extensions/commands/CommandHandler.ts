import {ExtensionStatus, type StatusRecord} from '#models/extensions/ExtensionStatus.ts';
import type {Command, CommandName} from '#models/extensions/protocol.ts';
import type {PageThing} from '../pageThings.ts';

/** Whether the extension that sent the command may access the thing. */
export type MayAccess = (thing: PageThing) => boolean;

/** Returns the answer, or nothing if the command has none. Exceptions are answered as errors. */
type Run<Name extends CommandName, Rest extends unknown[]> = (command: Command<Name>, ...rest: Rest) => unknown;

/**
 * How the server runs a command. Make it with one of the functions below: each command has to say what it touches of the
 * inspected page, so that none runs without asking for the extension's permission.
 */
export interface CommandHandler<Name extends CommandName> {
  handle(command: Command<Name>, port: MessagePort, mayAccess: MayAccess): unknown;
}
export type Handlers<Names extends CommandName> = {[Name in Names]: CommandHandler<Name>};

/** For commands that touch only the inspector. */
export function inspectorCommand<Name extends CommandName>(run: Run<Name, [port: MessagePort]>): CommandHandler<Name> {
  return {handle: (command, port) => run(command, port)};
}

/** For commands that touch one thing of the page. They run only if the extension may access it. */
export function pageCommand<Name extends CommandName, Thing extends {touches: PageThing | null}>(
  find: (command: Command<Name>, port: MessagePort) => Thing | StatusRecord,
  run: Run<Name, [thing: Thing]>,
): CommandHandler<Name> {
  return {
    handle(command, port, mayAccess) {
      const thing = find(command, port);
      if ('code' in thing) {
        return thing;
      }
      const {touches} = thing;
      return touches === null || mayAccess(touches)
        ? run(command, thing)
        : ExtensionStatus.E_FAILED('Permission denied');
    },
  };
}

/** For commands that answer with all that the extension may access. */
export function listCommand<Name extends CommandName>(run: Run<Name, [mayAccess: MayAccess]>): CommandHandler<Name> {
  return {handle: (command, _port, mayAccess) => run(command, mayAccess)};
}
