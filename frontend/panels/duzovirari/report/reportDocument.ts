import {type AuditReport, readReport} from '#services/page_audits/AuditReport.ts';
import styles from './report.css?inline';
import {createReportElement} from './reportElement.ts';

const DATA_ID = 'duzovirari-report';

/** The report's style sheet with the light theme's values of the design tokens, for use outside the workbench. */
export function standAloneStyles(): string {
  const roots = [...document.styleSheets]
    .flatMap(sheet => [...sheet.cssRules])
    .filter(rule => rule instanceof CSSStyleRule && rule.selectorText === ':root') as CSSStyleRule[];
  const values = new Map<string, string>();
  const collect = (text: string): void => {
    for (const [, name] of text.matchAll(/var\((--[\w-]+)/g)) {
      const value = roots.map(({style}) => style.getPropertyValue(name)).findLast(Boolean);
      if (value && !values.has(name)) {
        values.set(name, value);
        collect(value);
      }
    }
  };
  collect(styles);
  const tokens = [...values].map(([name, value]) => `${name}:${value};`).join('');
  return `:root{${tokens}}body{margin:0}${styles}`;
}

/** A document that any browser shows and that `readSavedReport` reads again. It runs no script. */
export function createReportDocument(report: AuditReport): string {
  const result = document.implementation.createHTMLDocument(report.finalDisplayedUrl);
  const policy = result.createElement('meta');
  policy.httpEquiv = 'Content-Security-Policy';
  policy.content = "default-src 'none'; style-src 'unsafe-inline'";
  const charset = result.createElement('meta');
  charset.setAttribute('charset', 'utf-8');
  const style = result.createElement('style');
  style.textContent = standAloneStyles();
  result.head.prepend(charset, policy);
  result.head.append(style);
  const data = result.createElement('script');
  data.type = 'application/json';
  data.id = DATA_ID;
  // Escape "<", because a text of the page could contain a closing tag.
  data.textContent = JSON.stringify(report).replaceAll('<', '\\u003c');
  result.body.append(createReportElement(report), data);
  return `<!doctype html>\n${result.documentElement.outerHTML}`;
}

/** The report of a file saved as JSON or HTML; null for any other file. */
export function readSavedReport(text: string): AuditReport | null {
  const isMarkup = text.trimStart().startsWith('<');
  const json = isMarkup
    ? new DOMParser().parseFromString(text, 'text/html').getElementById(DATA_ID)?.textContent
    : text;
  try {
    return readReport(JSON.parse(json ?? ''));
  } catch {
    return null;
  }
}
