import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './cssQuery.css?inline';

export interface CSSQueryData {
  queryPrefix: string;
  queryName?: string;
  queryText: string;
  /** Makes the text editable. */
  onQueryTextClick?: (event: MouseEvent) => void;
  jslogContext: string;
}

/** The opening line of an at-rule, such as "@media print {", behind the slot "indent". */
export class CSSQuery extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});
  readonly #line = this.#shadow.createChild('div', 'query');

  // Plain nodes instead of a template, because in-place editing replaces nodes that a template would still update.
  set data({queryPrefix, queryName, queryText, onQueryTextClick, jslogContext}: CSSQueryData) {
    const line = this.#line;
    line.replaceChildren();
    line.classList.toggle('editable', Boolean(onQueryTextClick));
    line.setAttribute('jslog', `${VisualLogging.cssRuleHeader(jslogContext).track({click: true, change: true})}`);
    line.createChild('slot').name = 'indent';
    line.append(...[queryPrefix, queryName].filter(Boolean).map(word => `${word} `));
    const text = line.createChild('span', 'query-text');
    text.textContent = queryText;
    text.onclick = onQueryTextClick ?? null;
    line.append(' {');
  }
}

customElements.define('rorezuvu-css-query', CSSQuery);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-css-query': CSSQuery;
  }
}
