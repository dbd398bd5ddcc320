import type {ContextType} from '#ui/legacy/Context.ts';
import type {ConsoleViewMessage} from '../ConsoleViewMessage.ts';

/** The flavor of the row that the Console's commands are about, for those who must not load the Console to name it. */
export const CurrentConsoleRow: ContextType<ConsoleViewMessage> = class CurrentConsoleRow {} as never;
