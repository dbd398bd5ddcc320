/** A command's bare name, or JSON with the name and the parameters under any of their usual keys. */
export function parseCommandInput(text: string): {command: string; parameters: object} {
  try {
    const json = JSON.parse(text);
    if (json) {
      return {
        command: String(json.command || json.method || json.cmd || ''),
        parameters: json.parameters || json.params || json.args || json.arguments || {},
      };
    }
  } catch {
    // It is a bare name.
  }
  return {command: text, parameters: {}};
}

/** Completes a command from what was sent before, newest first, and then from all known names. */
export class CommandAutocompleteSuggestionProvider {
  readonly #commandNames: readonly string[];
  readonly #maxHistorySize: number;
  readonly #history = new Set<string>();

  constructor(commandNames: readonly string[], maxHistorySize = 200) {
    this.#commandNames = commandNames;
    this.#maxHistorySize = maxHistorySize;
  }

  addEntry(text: string): void {
    this.#history.delete(text);
    this.#history.add(text);
    if (this.#history.size > this.#maxHistorySize) {
      this.#history.delete(this.#history.values().next().value!);
    }
  }

  allSuggestions(): string[] {
    return [...new Set([...[...this.#history].reverse(), ...this.#commandNames])];
  }

  readonly buildTextPromptCompletions = async (expression: string, prefix: string, force?: boolean) =>
    !prefix && !force && expression
      ? []
      : this.allSuggestions()
          .filter(text => text.startsWith(prefix))
          .map(text => ({text}));
}
