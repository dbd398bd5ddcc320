/** Writes a JSON value as a JavaScript literal. It escapes all line ends, so it is safe in comments too. */
export function literal(value: unknown, unit?: string): string {
  return JSON.stringify(value, null, unit).replace(/[\u2028\u2029]/g, character =>
    character === '\u2028' ? '\\u2028' : '\\u2029',
  );
}
