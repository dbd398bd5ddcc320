/** As "div#veil.dark". Also sent to pages as text, so it uses nothing but its parameter. */
export function describeElement(element: Element): string {
  const {localName, id, classList} = element;
  return [localName, id && `#${id}`, ...[...classList].map(name => `.${name}`)].join('');
}
