import {ConsoleViewMessage} from './ConsoleViewMessage.ts';

/** A table of the values that the app has logged as one. */
export class ConsoleTableMessageView extends ConsoleViewMessage {}
