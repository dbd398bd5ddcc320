/*
 * Checks how reports in an app's timings become issues, by parsing a trace with one measure per
 * report.
 */
import {expect, test} from 'vitest';
import {measure, pageStart, parseTrace} from '#testing/traces.ts';
import {collectPerformanceIssues} from './performanceSignals.ts';

test('signals are grouped by name, the severest first, without names that are no text or links that leave the web', async () => {
  // An unknown severity, a script address, a name that is a number, and a name that occurs twice.
  const reports = [
    {name: 'Slow list', severity: 'unheard of', learnMoreUrl: 'javascript:alert(1)'},
    {name: 7},
    {name: 'Wasted render', severity: 'error', learnMoreUrl: 'https://docs.example/renders'},
    {name: 'Slow list'},
  ];
  const {ExtensionTraceData} = await parseTrace([
    pageStart(),
    ...reports.map((performanceIssue, index) =>
      measure(`m${index}`, 1000 * (index + 1), 500, {rorezuvu: {track: 'App', performanceIssue}}),
    ),
  ]);
  // Measures start at 1000 times their position in microseconds, so the first and fourth report,
  // both "Slow list", appear at 1 and 4 ms.
  expect(collectPerformanceIssues(ExtensionTraceData.extensionTrackData, 0)).toMatchObject([
    {name: 'Wasted render', severity: 'error', learnMoreUrl: 'https://docs.example/renders'},
    {name: 'Slow list', severity: 'info', learnMoreUrl: undefined, events: [{timestampMs: 1}, {timestampMs: 4}]},
  ]);
});
