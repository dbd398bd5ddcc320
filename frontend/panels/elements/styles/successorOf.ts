import type {StylePropertiesSection} from './StylePropertiesSection.ts';

/**
 * The section that shows the same rule after a rebuild; undefined if that can't be told, or while sections with the same
 * header are still missing.
 */
export function successorOf(
  section: StylePropertiesSection,
  before: StylePropertiesSection[],
  after: StylePropertiesSection[],
): StylePropertiesSection | undefined {
  const earlierSheets = new Set(before.map(each => each.style().styleSheetId));
  /** Undefined for a sheet that the page has removed or added since. */
  const lastingSheet = (each: StylePropertiesSection): string | undefined => {
    const {styleSheetId: id = ''} = each.style();
    return earlierSheets.has(id) && each.style().cssModel().styleSheetHeaderForId(id) ? id : undefined;
  };
  const isAlike = (each: StylePropertiesSection): boolean =>
    each.editable === section.editable &&
    each.headerText() === section.headerText() &&
    lastingSheet(each) === lastingSheet(section);
  const [earlier, later] = [before.filter(isAlike), after.filter(isAlike)];
  if (earlier.length === later.length) {
    return later[earlier.indexOf(section)];
  }
  // An undo may have changed the header. The rule is then at its place in the same style sheet.
  const atItsPlace = before.length === after.length ? after[before.indexOf(section)] : undefined;
  return atItsPlace?.style().styleSheetId === section.style().styleSheetId ? atItsPlace : undefined;
}
