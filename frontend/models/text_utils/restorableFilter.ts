/**
 * The text of a filter box as it may be applied when a page starts. A regular expression that can take practically
 * forever freezes the page, and would do so again at each start. So a filter with such an expression isn't restored.
 */
export function restorableFilter(text: string): string {
  return repeatsVariableGroup(text) ? '' : text;
}

/** As in `(a+)+` or `(a|aa)*`, where the number of ways to match a text can double with each character. */
function repeatsVariableGroup(pattern: string): boolean {
  let rest = pattern
    .replace(/\\.|\[(?:\\.|[^\]\\])*\]/gs, 'x')
    // The question mark in "(?:" and its relatives repeats nothing.
    .replace(/\(\?(?:<?[=!]|:|<\w+>)/g, '(');
  for (let previous = ''; previous !== rest; ) {
    if (/\([^()]*[*+{|?][^()]*\)[*+{]/.test(rest)) {
      return true;
    }
    previous = rest;
    rest = rest.replace(/\(([^()]*)\)/g, (_group, body: string) => (/[*+{|?]/.test(body) ? 'x?' : 'x'));
  }
  return false;
}
