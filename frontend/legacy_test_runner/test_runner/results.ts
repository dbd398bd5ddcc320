/** What the shell that runs the page provides. */
interface Shell {
  notifyDone(): void;
}

const lines: string[] = [];
let isCompleted = false;
let isInDebugMode = false;

function shell(): Shell | undefined {
  return (globalThis as {testRunner?: Shell}).testRunner;
}

/** Writes lines to the console at once and leaves the page standing, for a person at its developer tools. */
export function setInDebugMode(): void {
  isInDebugMode = true;
}

export function addResult(text: unknown): void {
  if (isInDebugMode) {
    console.log(String(text));
  } else {
    lines.push(String(text));
  }
}

export function addResults(texts: Iterable<unknown>): void {
  for (const text of texts) {
    addResult(text);
  }
}

/** Replaces the page's content by the result lines, for the shell to read. Only the first call has an effect. */
export function completeTest(): void {
  if (isInDebugMode) {
    console.log('Test completed');
    return;
  }
  if (isCompleted) {
    return;
  }
  isCompleted = true;
  const box = document.createElement('div');
  box.style.cssText = 'white-space: pre; height: 10px; overflow: hidden';
  for (const line of lines.splice(0)) {
    box.append(line, document.createElement('br'));
  }
  document.documentElement.replaceChildren(box);
  shell()?.notifyDone();
}

/** Without a shell, somebody has opened the page by hand. */
export function hasShell(): boolean {
  return Boolean(shell());
}

/** The first uncaught exception ends the scenario and is added to its results. */
export function safeWrap<Arguments extends unknown[], Result>(
  operation: (...args: Arguments) => Result,
): (...args: Arguments) => Result {
  return (...args) => {
    try {
      return operation(...args);
    } catch (error) {
      addResult(`Exception while running: ${operation}\n${errorText(error)}`);
      completeTest();
      throw error;
    }
  };
}

export function errorText(error: unknown): string {
  return (error instanceof Error && error.stack) || String(error);
}
