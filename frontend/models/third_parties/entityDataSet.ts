/** A company or product whose code is used by other sites. */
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
    // The package is a CommonJS module, and some loaders provide its exports only as `default`.
    const loaded: EntityDataSet & {default?: EntityDataSet} = await import('third-party-web/nostats-subset.js');
    dataSet = loaded.default ?? loaded;
  } catch (error) {
    console.error('The list of third parties could not be loaded', error);
  }
}
