import {folder, names} from 'virtual:images';

// Every image by its name as a style variable of the root, which every shadow tree inherits. Nothing is loaded until a
// style draws it.
const base = new URL(folder, import.meta.url);
const sheet = new CSSStyleSheet();
sheet.replaceSync(':root {}');
const {style} = sheet.cssRules[0] as CSSStyleRule;
for (const name of names) {
  style.setProperty(`--image-file-${name}`, `url("${new URL(`${name}.svg`, base)}")`);
}
document.adoptedStyleSheets.push(sheet);
