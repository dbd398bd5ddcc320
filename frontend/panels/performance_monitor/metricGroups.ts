import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  cpuUsage: 'CPU usage',
  jsHeapSize: 'JS heap size',
  domNodes: 'DOM Nodes',
  jsEventListeners: 'JS event listeners',
  documents: 'Documents',
  documentFrames: 'Document Frames',
  layoutsSec: 'Layouts / sec',
  styleRecalcsSec: 'Style recalcs / sec',
} as const;
const str_ = i18n.registerUIStrings('panels/performance_monitor/metricGroups', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface Metric {
  name: string;
  color: string;
}

/** One chart. Its first metric names it in the setting and gives the value of the control pane. */
export interface MetricGroup {
  title: string;
  metrics: Metric[];
  /** Only set if it differs from the colour of the first metric. */
  color?: string;
  format?: 'Percent' | 'Bytes';
  /** The top of the scale, where it is fixed. */
  max?: number;
  smooth?: boolean;
  /** The first metric is the total; each of the others is drawn on top of those after it. */
  stacked?: boolean;
}

export const keyMetric = ({metrics}: MetricGroup): string => metrics[0].name;

/** Uses the colours of the current theme. */
export function createMetricGroups(colorOf: (name: string) => string): MetricGroup[] {
  const metric = (name: string, colorName: string): Metric => ({name, color: colorOf(colorName)});
  return [
    {
      title: i18nString(UIStrings.cpuUsage),
      metrics: [
        metric('TaskDuration', 'cpu-task-duration'),
        metric('ScriptDuration', 'cpu-script-duration'),
        metric('LayoutDuration', 'cpu-layout-duration'),
        metric('RecalcStyleDuration', 'cpu-recalc-style-duration'),
      ],
      color: colorOf('cpu'),
      format: 'Percent',
      max: 1,
      smooth: true,
      stacked: true,
    },
    {
      title: i18nString(UIStrings.jsHeapSize),
      metrics: [metric('JSHeapTotalSize', 'jsheap-total-size'), metric('JSHeapUsedSize', 'jsheap-used-size')],
      color: colorOf('jsheap'),
      format: 'Bytes',
    },
    {title: i18nString(UIStrings.domNodes), metrics: [metric('Nodes', 'dom-nodes')]},
    {title: i18nString(UIStrings.jsEventListeners), metrics: [metric('JSEventListeners', 'js-event-listeners')]},
    {title: i18nString(UIStrings.documents), metrics: [metric('Documents', 'documents')]},
    {title: i18nString(UIStrings.documentFrames), metrics: [metric('Frames', 'document-frames')]},
    {title: i18nString(UIStrings.layoutsSec), metrics: [metric('LayoutCount', 'layout-count')]},
    {title: i18nString(UIStrings.styleRecalcsSec), metrics: [metric('RecalcStyleCount', 'recalc-style-count')]},
  ];
}

const numberFormat = new Intl.NumberFormat('en-US', {maximumFractionDigits: 1});
const percentFormat = new Intl.NumberFormat('en-US', {maximumFractionDigits: 1, style: 'percent'});

export function formatNumber(value: number, {format}: Pick<MetricGroup, 'format'>): string {
  if (format === 'Bytes') {
    return bytesToString(value);
  }
  return (format === 'Percent' ? percentFormat : numberFormat).format(value);
}
