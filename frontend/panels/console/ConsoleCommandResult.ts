import {ConsoleViewMessage} from './ConsoleViewMessage.ts';

/** The value of a command, or what it threw. */
export class ConsoleCommandResult extends ConsoleViewMessage {}
