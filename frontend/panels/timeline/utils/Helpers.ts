import {marked} from 'marked';
import {trimEndWithMaxLength, trimMiddle} from '#core/platform/StringUtilities.ts';
import {
  CalibratedMidTierMobileThrottlingOption,
  type CPUThrottlingOption,
  MidTierThrottlingOption,
} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import type {NetworkConditions} from '#core/sdk/network/NetworkConditions.ts';
import type {Entity} from '#models/trace/handlers/helpers.ts';
import {ThrottlingPresets} from '#panels/mobile_throttling/ThrottlingPresets.ts';
import '#ui/components/markdown_view/MarkdownView.ts';
import {html, type TemplateResult} from '#ui/lit/lit.ts';

/** Short labels for a list of URLs. Each leaves out what it has in common with the label before. */
export function createUrlLabels(urls: readonly URL[]): string[] {
  const allSecure = urls.every(url => url.protocol === 'https:');
  return urls.map((url, index) => {
    const repeatsHost = index === 0 || urls[index - 1].host === url.host;
    const origin = allSecure ? (repeatsHost ? '' : url.host) : `${url.protocol}//${url.host}`;
    const query = [...url.searchParams]
      .map(([key, value]) => (value ? `${key}=${trimEndWithMaxLength(value, 8)}` : key))
      .join('&');
    const label = origin + url.pathname + (query && `?${query}`);
    return label.length > 1 ? label.replace(/\/$/, '') : label;
  });
}

export function formatOriginWithEntity(url: URL, entity: Entity | null, parenthesize = false): string {
  const origin = url.origin.replace('https://', '');
  if (!entity) {
    return origin;
  }
  const name = parenthesize ? ` (${entity.name})` : ` - ${entity.name}`;
  return trimEndWithMaxLength(entity.isUnrecognized ? origin : origin + name, 60);
}

/** The end of the path, with as many of the folders before it as fit. */
export function shortenUrl(url: URL, maxChars = 20): string {
  const parts = url.pathname === '/' ? [url.host] : url.pathname.split('/');
  const last = parts.pop()!;
  if (last.length > maxChars) {
    return trimMiddle(last, maxChars);
  }
  return parts.reduceRight((text, part) => (text.length + part.length <= maxChars ? `${part}/${text}` : text), last);
}

export function md(markdown: string): TemplateResult {
  return html`<rorezuvu-markdown-view .data=${{tokens: marked.lexer(markdown)}}></rorezuvu-markdown-view>`;
}

/** Where the field data of the selected page come from. */
export interface FieldMetricSource {
  getSelectedFieldMetricData(metric: 'round_trip_time'): {percentiles?: {p75: number | string}} | undefined;
}

/** The throttling that comes closest to what real users have. Only field data can tell their network. */
export function getThrottlingRecommendations(fieldData?: FieldMetricSource): {
  cpuOption: CPUThrottlingOption;
  networkConditions: NetworkConditions | null;
} {
  const calibrated = CalibratedMidTierMobileThrottlingOption;
  const roundTrips = fieldData?.getSelectedFieldMetricData('round_trip_time')?.percentiles;
  return {
    cpuOption: calibrated.rate() ? calibrated : MidTierThrottlingOption,
    networkConditions: roundTrips ? ThrottlingPresets.getRecommendedNetworkPreset(Number(roundTrips.p75)) : null,
  };
}
