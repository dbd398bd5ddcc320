/*
 * Checks with a real DOM that texts and addresses from a report don't turn into markup, and that a
 * saved report reads back as the same data. One report with odd values goes through `readReport`,
 * and is then examined both as an element and as a parsed document.
 */
import {expect, test} from 'vitest';
import {type AuditReport, readReport} from '#services/page_audits/AuditReport.ts';
import {createReportDocument, readSavedReport} from './reportDocument.ts';
import {createReportElement} from './reportElement.ts';

const HOSTILE = '</script><img src=x onerror="globalThis.stolen = true">';

const json = {
  duzovirariVersion: '1.0',
  gatherMode: 'unheard of',
  fetchTime: 'yesterday',
  finalDisplayedUrl: 'javascript:alert(1)',
  warnings: [HOSTILE],
  categories: [
    {
      id: 'seo',
      title: HOSTILE,
      score: 7,
      audits: [
        {
          id: 'a',
          title: HOSTILE,
          description: `${HOSTILE} [more](javascript:alert(1)) and [less](https://a.test/)`,
          score: 'high',
          findings: [{url: 'data:text/html,x', text: HOSTILE}, {node: {path: 3, snippet: HOSTILE}}, null],
        },
        'no audit',
      ],
    },
  ],
};

test('what a report brings along stays text, in the panel and in a saved file', () => {
  const report = readReport(json) as AuditReport;
  const text = createReportDocument(report);
  const saved = new DOMParser().parseFromString(text, 'text/html');
  for (const root of [createReportElement(report), saved]) {
    expect(root.querySelectorAll('img')).toHaveLength(0);
    expect(root.querySelector('.lh-audit-title')?.textContent).toBe(HOSTILE);
    // Three kinds of address go in, `javascript:`, `data:` and `https:`, and only the last may
    // become a link.
    const addresses = [...root.querySelectorAll<HTMLAnchorElement>('a.lh-link')].map(({href}) => href);
    expect(addresses).toEqual(['https://a.test/']);
  }
  // The one script element is the block of JSON data that `readSavedReport` looks for.
  expect(saved.querySelectorAll('script')).toHaveLength(1);
  expect(readSavedReport(text)).toEqual(report);
  // The 7 of the input has been brought into the range up to 1.
  expect(report.categories[0].score).toBe(1);
});

test.each(['', 'no JSON', '[]', '{"log": {}}', '<p>Some page</p>'])('%j is no report', text => {
  expect(readSavedReport(text)).toBeNull();
});
