/** A value of JSON as a JavaScript literal, which is safe in comments too: it holds no end of a line of its own. */
export function literal(value: unknown, unit?: string): string {
  return JSON.stringify(value, null, unit).replace(/[\u2028\u2029]/g, character =>
    character === '\u2028' ? '\\u2028' : '\\u2029',
  );
}
