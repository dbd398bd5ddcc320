/** The name of a property in a list. A name that could be misread is quoted. */
export function createNameElement(
  name?: string | null,
  isPrivate?: boolean,
  element = document.createElement('span'),
): HTMLElement {
  element.className = 'name';
  if (name === undefined || name === null) {
    return element;
  }
  if (/^\s|\s$|^$|\n/.test(name)) {
    element.textContent = `"${name.replaceAll('\n', '\u21B5')}"`;
  } else if (isPrivate) {
    element.createChild('span', 'private-property-hash').textContent = name[0];
    element.append(name.slice(1));
  } else {
    element.textContent = name;
  }
  return element;
}
