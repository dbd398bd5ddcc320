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
  const sheet = lastingSheet(section);
  /** In a sheet that has lasted, rules keep their order, even if another selector has moved one of them in the cascade. */
  const findAmong = (isAlike: (each: StylePropertiesSection) => boolean): StylePropertiesSection | undefined => {
    const [earlier, later] = [before, after].map(sections => {
      const alike = sections.filter(each => lastingSheet(each) === sheet && isAlike(each));
      return sheet ? alike.sort(byPlace) : alike;
    });
    return earlier.length === later.length ? later[earlier.indexOf(section)] : undefined;
  };
  return (
    findAmong(each => each.editable === section.editable && each.headerText() === section.headerText()) ??
    // An undo may have changed the header.
    (sheet ? findAmong(() => true) : undefined)
  );
}

function byPlace(a: StylePropertiesSection, b: StylePropertiesSection): number {
  const [range, other] = [a.style().range, b.style().range];
  return range && other ? range.compareTo(other) : 0;
}
