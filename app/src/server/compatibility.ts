/*
 * Rates a plug-in by the version range that the rules file gives for its package. The reported
 * name and version are reduced to texts, the name selects a rule, and the version is compared with
 * both of its limits. Whatever stops this on the way gives the status `unknown` with a message
 * instead of an exception. The desktop version is only repeated in the result and has no influence
 * on the rating.
 */
import {fieldsOf, textOf} from './json/values.ts';
import rules from './reporter-compatibility.json';

export interface Compatibility {
  desktopVersion: string;
  reporterPackage?: string;
  reporterVersion?: string;
  status: 'compatible' | 'incompatible' | 'unknown';
  supportedReporter?: string;
  message: string;
}

type Version = readonly [major: number, minor: number, patch: number];

/**
 * In a map, a name such as `constructor` finds nothing, while a plain object would return an
 * inherited member.
 */
const reporters = new Map(Object.entries(rules.reporters));

/** Reads `1.2.3`, `v1.2.3` and `1.2.3-anything`; other texts give nothing. */
export function parseVersion(value: unknown): Version | undefined {
  const parts = /^v?(\d+)\.(\d+)\.(\d+)(?:$|-)/.exec(textOf(value));
  // The suffix is dropped, so `0.2.0-beta.1` becomes [0, 2, 0] and counts as equal to `0.2.0`.
  return parts ? [Number(parts[1]), Number(parts[2]), Number(parts[3])] : undefined;
}

export function compareVersions(left: Version, right: Version): -1 | 0 | 1 {
  for (let i = 0; i < 3; i++) {
    // The first part that differs decides: 0.1.9 is below 0.2.0 because of 1 < 2. Parts are
    // numbers, so 0.10.0 is above 0.9.0.
    if (left[i] !== right[i]) {
      return left[i] < right[i] ? -1 : 1;
    }
  }
  return 0;
}

/** Rates a plug-in for the developer's information. No rating refuses a connection. */
export function evaluateCompatibility(desktopVersion: string, reporter: unknown): Compatibility {
  const {packageName, version} = fieldsOf(reporter);
  const name = textOf(packageName);
  const plugin = textOf(version);
  const rated = (status: Compatibility['status'], message: string, supportedReporter?: string): Compatibility => ({
    desktopVersion,
    reporterPackage: packageName as string | undefined,
    reporterVersion: version as string | undefined,
    status,
    supportedReporter,
    message,
  });

  if (!name || !plugin) {
    return rated('unknown', '插件未提供完整包名和版本信息，请升级接入插件后重新连接。');
  }
  const rule = reporters.get(name);
  if (!rule) {
    return rated('unknown', `桌面端没有 ${name} 的兼容规则。`);
  }
  const [actual, min, max] = [plugin, rule.min, rule.maxExclusive].map(parseVersion);
  if (!actual || !min || !max) {
    return rated('unknown', '无法解析插件版本或桌面端兼容规则。');
  }
  const supported = `>=${rule.min} <${rule.maxExclusive}`;
  return compareVersions(min, actual) <= 0 && compareVersions(actual, max) < 0
    ? rated('compatible', `插件 v${plugin} 与桌面端 v${desktopVersion} 兼容。`, supported)
    : rated(
        'incompatible',
        `桌面端 v${desktopVersion} 支持的 ${name} 版本为 ${supported}，当前插件为 v${plugin}。`,
        supported,
      );
}
