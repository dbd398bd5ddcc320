/*
 * Walks from the node's parent towards the root until a grid container turns up, then extracts the
 * names of the property's kind from that container's computed template.
 */
import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {isGridContainer} from '#panels/elements/components/CSSPropertyIconResolver.ts';

/** The area or line names of the nearest grid around the node that the property may refer to. */
export async function gridNames(node: DOMNode | null, propertyName: string): Promise<string[]> {
  const metadata = cssMetadata();
  if (!metadata.isGridNameAwareProperty(propertyName)) {
    return [];
  }
  for (let parent = node?.parentNode; parent?.nodeType() === Node.ELEMENT_NODE; parent = parent.parentNode) {
    const styles = await parent.domModel().cssModel().getComputedStyle(parent.id);
    if (!styles || !isGridContainer(styles)) {
      continue;
    }
    const isArea = metadata.isGridAreaNameAwareProperty(propertyName);
    const axis = metadata.isGridColumnNameAwareProperty(propertyName) ? 'columns' : 'rows';
    const groups = (styles.get(`grid-template-${isArea ? 'areas' : axis}`) ?? '').matchAll(
      isArea ? /"([^"]*)"/g : /\[([^\]]*)\]/g,
    );
    // `[a b] [b c]` gives a, b and c: the set drops repeats, and the filter drops empty strings
    // left by padding and the dots that mark unnamed cells.
    return [...new Set([...groups].flatMap(([, names]) => names.split(/\s+/)))].filter(name => !/^\.*$/.test(name));
  }
  return [];
}
