import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {html, render} from '#ui/lit/lit.ts';
import styles from './accessibilityTreeNode.css?inline';

const UIStrings = {
  ignored: 'Ignored',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/components/AccessibilityTreeNode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_ROLE_LENGTH = 10000;
const PRINTABLE_TYPES = new Set(['boolean', 'booleanOrUndefined', 'string', 'number']);

export interface AccessibilityTreeNodeData {
  id: string;
  ignored: boolean;
  name: string;
  role: string;
  properties: Protocol.Accessibility.AXProperty[];
}

/** The label of a node in the accessibility tree: its role, its name and its simple properties. */
export class AccessibilityTreeNode extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  // The tree sets the data in its own write phase, so the label is drawn in the same frame.
  set data({ignored, name, role, properties}: AccessibilityTreeNodeData) {
    adoptStyles(this.#shadow, styles);
    const printed = properties
      .filter(({value}) => PRINTABLE_TYPES.has(value.type))
      .map(
        ({name, value}) =>
          html` <span class="name">${name}</span>:&nbsp;<span class="value">${String(value.value)}</span>`,
      );
    const label = html`<span class="role">${trimMiddle(role, MAX_ROLE_LENGTH)}</span>&nbsp;<span class="value">"${name}"</span>${printed}`;
    render(ignored ? html`<span class="ignored">${i18nString(UIStrings.ignored)}</span>` : label, this.#shadow);
  }
}

customElements.define('rorezuvu-accessibility-tree-node', AccessibilityTreeNode);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-accessibility-tree-node': AccessibilityTreeNode;
  }
}
