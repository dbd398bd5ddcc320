/** A company or a product whose code other sites use. */
export interface KnownEntity {
  name: string;
  company: string;
  homepage?: string;
  category: string;
  categories: string[];
  domains: string[];
  averageExecutionTime: number;
  totalExecutionTime: number;
  totalOccurrences: number;
}

interface EntityDataSet {
  getEntity(url: string): KnownEntity | undefined;
  getRootDomain(url: string): string | null;
}

let dataSet: EntityDataSet | null = null;

/** Null until `loadEntityDataSet` has finished. */
export function entityDataSet(): EntityDataSet | null {
  return dataSet;
}

export async function loadEntityDataSet(): Promise<void> {
  try {
    // It is a CommonJS module, whose exports not every loader finds by name.
    const loaded: EntityDataSet & {default?: EntityDataSet} = await import('third-party-web/nostats-subset.js');
    dataSet = loaded.default ?? loaded;
  } catch (error) {
    console.error('The list of third parties could not be loaded', error);
  }
}
