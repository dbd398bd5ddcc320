/*
 * Picks a page's real-user metrics out of the field data stored with a trace. It first finds the
 * result for the page, or failing that one for its origin, then reads the metrics and the LCP
 * phases from it in the wanted scopes. Null stands for no usable data.
 */
import {
  type DeviceScope,
  type FieldMetricName,
  type PageResult,
  type PageScope,
  p75Of,
} from '#models/field_data_manager/FieldData.ts';
import type {MetaData} from '#models/trace/types/File.ts';
import type {InsightSet} from './InsightSets.ts';

/** The 75th percentile, in microseconds except for CLS. */
export interface FieldValue {
  value: number;
  pageScope: PageScope;
}

export type FieldMetrics = Partial<Record<'fcp' | 'lcp' | 'inp' | 'cls', FieldValue>> & {
  lcpPhases: Partial<Record<'ttfb' | 'loadDelay' | 'loadDuration' | 'renderDelay', FieldValue>>;
};

/** From the field data saved with the trace. Without a scope: that of the page's URL, or else of its origin. */
export function getFieldMetricsForInsightSet(
  {url}: InsightSet,
  metadata: MetaData | null | undefined,
  scope?: {pageScope: PageScope; deviceScope: DeviceScope},
): FieldMetrics | null {
  const results = Array.isArray(metadata?.cruxFieldData) ? (metadata.cruxFieldData as PageResult[]) : [];
  const keyOf = (result: PageResult, pageScope: PageScope) => result?.[`${pageScope}-ALL`]?.record?.key?.[pageScope];
  // Query and hash are left out: `/a?b=1` is looked up as `/a`.
  const ofPage = results.find(result => (result?.recordedURL ?? keyOf(result, 'url')) === url.origin + url.pathname);
  const result = ofPage ?? results.find(candidate => keyOf(candidate, 'origin') === url.origin);
  if (!result) {
    return null;
  }
  // A result found by origin alone yields origin values, whatever scope was asked for. Without a
  // scope each metric falls back by itself, so page and origin values can stand side by side.
  const pageScopes: PageScope[] = !ofPage ? ['origin'] : scope ? [scope.pageScope] : ['url', 'origin'];
  const read = (name: FieldMetricName, factor = 1000): FieldValue | undefined =>
    pageScopes.flatMap(pageScope => {
      const value = p75Of(result[`${pageScope}-${scope?.deviceScope ?? 'ALL'}`]?.record?.metrics?.[name]);
      // A 75th percentile of 0 is a real value, so only undefined is skipped.
      return value === undefined ? [] : {value: value * factor, pageScope};
    })[0];
  const metrics = {
    fcp: read('first_contentful_paint'),
    lcp: read('largest_contentful_paint'),
    inp: read('interaction_to_next_paint'),
    cls: read('cumulative_layout_shift', 1),
  };
  const lcpPhases = {
    ttfb: read('largest_contentful_paint_image_time_to_first_byte'),
    loadDelay: read('largest_contentful_paint_image_resource_load_delay'),
    loadDuration: read('largest_contentful_paint_image_resource_load_duration'),
    renderDelay: read('largest_contentful_paint_image_element_render_delay'),
  };
  // The phases alone do not make a result.
  return Object.values(metrics).some(Boolean) ? {...metrics, lcpPhases} : null;
}
