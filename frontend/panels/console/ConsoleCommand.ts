import {ConsoleViewMessage} from './ConsoleViewMessage.ts';

/** What the developer typed into the prompt. */
export class ConsoleCommand extends ConsoleViewMessage {}
