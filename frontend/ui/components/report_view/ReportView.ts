import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './reportView.css?inline';

/** The elements only place their children: in one row, or a key and a value in two columns. */
abstract class ReportElement extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    this.render();
  }

  protected render(): void {
    render(this.template(), this.#shadow);
  }

  protected template(): TemplateResult {
    return html`<slot></slot>`;
  }
}

export interface ReportData {
  reportTitle: string;
}

/** A titled report: sections of keys and their values, which a view appends as children. */
export class Report extends ReportElement {
  #reportTitle = '';

  set data({reportTitle}: ReportData) {
    this.#reportTitle = reportTitle;
    this.render();
  }

  protected override template(): TemplateResult {
    return html`${this.#reportTitle ? html`<div class="report-title">${this.#reportTitle}</div>` : nothing}
      <div class="content"><slot></slot></div>`;
  }
}

export class ReportSection extends ReportElement {}
export class ReportSectionHeader extends ReportElement {}
export class ReportKey extends ReportElement {}
export class ReportValue extends ReportElement {}

/** A line across the report; with the class "subsection-divider" it is indented. */
export class ReportSectionDivider extends ReportElement {
  protected override template(): TemplateResult {
    return html`<div class="line"></div>`;
  }
}

customElements.define('rorezuvu-report', Report);
customElements.define('rorezuvu-report-section', ReportSection);
customElements.define('rorezuvu-report-section-header', ReportSectionHeader);
customElements.define('rorezuvu-report-key', ReportKey);
customElements.define('rorezuvu-report-value', ReportValue);
customElements.define('rorezuvu-report-divider', ReportSectionDivider);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-report': Report;
    'rorezuvu-report-section': ReportSection;
    'rorezuvu-report-section-header': ReportSectionHeader;
    'rorezuvu-report-key': ReportKey;
    'rorezuvu-report-value': ReportValue;
    'rorezuvu-report-divider': ReportSectionDivider;
  }
}
