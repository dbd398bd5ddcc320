import type {ContextType} from '#ui/legacy/actions/Context.ts';
import type {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';

/** The flavor with the row that Console commands apply to. Using it doesn't load the Console. */
export const CurrentConsoleRow: ContextType<ConsoleViewMessage> = class CurrentConsoleRow {} as never;
