/*
 * Works out which dimensions of a container a size query can measure and reads them from its
 * computed style. The container type gives the query axis, the writing mode turns that into a
 * physical axis, and this selects width, height or both.
 */
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';

export type QueryAxis = '' | 'size' | 'inline-size';
export type PhysicalAxis = '' | 'Horizontal' | 'Vertical' | 'Both';

export interface ContainerQueriedSizeDetails {
  queryAxis: QueryAxis;
  physicalAxis: PhysicalAxis;
  /** Set only for the axes that the query uses. */
  width?: string;
  height?: string;
}

export function queryAxisForContainerType(containerType: string): QueryAxis {
  // The type may hold several words: `inline-size scroll-state` gives `inline-size`, while
  // `normal` gives the empty string.
  return containerType.split(' ').find(word => word === 'size' || word === 'inline-size') ?? '';
}

export function physicalAxisForQueryAxis(queryAxis: QueryAxis, writingMode: string): PhysicalAxis {
  if (queryAxis === 'inline-size') {
    // The inline axis follows the lines of text, so `vertical-rl` gives Vertical and
    // `horizontal-tb` gives Horizontal.
    return /^(vertical|sideways)/.test(writingMode) ? 'Vertical' : 'Horizontal';
  }
  // An empty query axis stays empty; only `size` gets here otherwise.
  return queryAxis && 'Both';
}

/** The element that a container query measures. */
export class CSSContainerQueryContainer {
  readonly containerNode: DOMNode;

  constructor(containerNode: DOMNode) {
    this.containerNode = containerNode;
  }

  async getContainerSizeDetails(): Promise<ContainerQueriedSizeDetails | undefined> {
    const styles = await this.containerNode.domModel().cssModel().getComputedStyle(this.containerNode.id);
    const containerType = styles?.get('container-type');
    const writingMode = styles?.get('writing-mode');
    if (!styles || !containerType || !writingMode) {
      return undefined;
    }
    const queryAxis = queryAxisForContainerType(containerType);
    const physicalAxis = physicalAxisForQueryAxis(queryAxis, writingMode);
    // With an empty axis, both width and height stay undefined.
    return {
      queryAxis,
      physicalAxis,
      width: physicalAxis === 'Both' || physicalAxis === 'Horizontal' ? styles.get('width') : undefined,
      height: physicalAxis === 'Both' || physicalAxis === 'Vertical' ? styles.get('height') : undefined,
    };
  }
}
