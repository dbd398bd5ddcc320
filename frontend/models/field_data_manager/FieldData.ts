// What the field-data service answers: statistics of real users for an address or an origin.

export const DEVICE_SCOPE_LIST = Object.freeze(['ALL', 'DESKTOP', 'PHONE', 'TABLET'] as const);
export type DeviceScope = (typeof DEVICE_SCOPE_LIST)[number];
export type DeviceOption = DeviceScope | 'AUTO';
export type PageScope = 'origin' | 'url';

export const FIELD_METRIC_NAMES = Object.freeze([
  'first_contentful_paint',
  'largest_contentful_paint',
  'cumulative_layout_shift',
  'interaction_to_next_paint',
  'round_trip_time',
  'form_factors',
  'largest_contentful_paint_image_time_to_first_byte',
  'largest_contentful_paint_image_resource_load_delay',
  'largest_contentful_paint_image_resource_load_duration',
  'largest_contentful_paint_image_element_render_delay',
] as const);
export type FieldMetricName = (typeof FIELD_METRIC_NAMES)[number];

export interface FieldMetricData {
  percentiles?: {p75: number | string};
  /** Good, needs improvement, poor. */
  histogram?: Array<{density?: number}>;
  /** Only of "form_factors". */
  fractions?: {phone: number; desktop: number; tablet: number};
}

export interface CollectionDate {
  year: number;
  /** From 1. */
  month: number;
  day: number;
}

export interface FieldResponse {
  record: {
    key?: {url?: string; origin?: string};
    metrics?: Partial<Record<FieldMetricName, FieldMetricData>>;
    collectionPeriod?: {firstDate: CollectionDate; lastDate: CollectionDate};
  };
}

export type PageResult = Record<`${PageScope}-${DeviceScope}`, FieldResponse | null> & {
  warnings: string[];
  /** In a trace: the page that it stands for, without query and fragment. The data may be those of a mapped origin. */
  recordedURL?: string;
};

export function hasFieldData(result: PageResult): boolean {
  return DEVICE_SCOPE_LIST.some(device => result[`url-${device}`] || result[`origin-${device}`]);
}

/** Some percentiles come as texts. */
export function p75Of(metric: FieldMetricData | undefined): number | undefined {
  const value = Number(metric?.percentiles?.p75 ?? Number.NaN);
  return Number.isFinite(value) ? value : undefined;
}
