/**
 * Writes protocol problems to the console, each as its text followed by the payload as JSON.
 */
const line = (text: string, payload: unknown) => `${text}: ${JSON.stringify(payload)}`;

export function reportProtocolError(text: string, payload: unknown): void {
  console.error(line(text, payload));
}

export function reportProtocolWarning(text: string, payload: unknown): void {
  console.warn(line(text, payload));
}
