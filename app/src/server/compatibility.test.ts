/*
 * Checks the rating of a plug-in for desktop version 0.1.5: first the status, exact message and
 * supported range for well-formed reports, then that malformed ones are rated unknown. The
 * expected range repeats the rule for the web package, so a change of that rule has to be made
 * here too.
 */
import {expect, test} from 'vitest';
import {evaluateCompatibility} from './compatibility.ts';

const web = '@nvra-mp/rorezuvu-web';

test.each([
  [web, '0.1.9', 'compatible', '插件 v0.1.9 与桌面端 v0.1.5 兼容。'],
  [web, 'v0.1.0-alpha', 'compatible', '插件 vv0.1.0-alpha 与桌面端 v0.1.5 兼容。'],
  [
    web,
    '0.2.0-beta.1',
    'incompatible',
    `桌面端 v0.1.5 支持的 ${web} 版本为 >=0.1.0 <0.2.0，当前插件为 v0.2.0-beta.1。`,
  ],
  [web, '0.0.9', 'incompatible', `桌面端 v0.1.5 支持的 ${web} 版本为 >=0.1.0 <0.2.0，当前插件为 v0.0.9。`],
  [web, '0.1', 'unknown', '无法解析插件版本或桌面端兼容规则。'],
  [web, '0.1.2+5', 'unknown', '无法解析插件版本或桌面端兼容规则。'],
  [web, '', 'unknown', '插件未提供完整包名和版本信息，请升级接入插件后重新连接。'],
  ['constructor', '0.1.0', 'unknown', '桌面端没有 constructor 的兼容规则。'],
  [web.toUpperCase(), '0.1.0', 'unknown', `桌面端没有 ${web.toUpperCase()} 的兼容规则。`],
])('%s %s is %s', (packageName, version, status, message) => {
  const result = evaluateCompatibility('0.1.5', {packageName, version});
  expect(result).toMatchObject({
    desktopVersion: '0.1.5',
    reporterPackage: packageName,
    reporterVersion: version,
    status,
  });
  expect(result.message).toBe(message);
  // The range is reported only with a real rating; all unknown cases leave it out, even when the
  // package has a rule.
  expect(result.supportedReporter).toBe(status === 'unknown' ? undefined : '>=0.1.0 <0.2.0');
});

// The object whose `toString` is null would throw if it were converted to a string, so it must be
// rated without that.
test.each([undefined, null, 'text', {packageName: {toString: null}, version: []}])('%j is unknown', reporter => {
  expect(evaluateCompatibility('0.1.5', reporter).status).toBe('unknown');
});
