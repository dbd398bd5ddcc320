/** The name of a property as it reads in a list: one that would look like something else stands in quotes. */
export function createNameElement(name?: string | null, isPrivate?: boolean): HTMLElement {
  const element = document.createElement('span');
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
