/*
 * Shows the speculation rule sets of a page as a grid, and the source of a single one in a
 * read-only editor. The grid is drawn purely from the data it is given and reports a choice by id,
 * leaving it to its owner to pass the new selection back. Its cells lead on to the place a rule
 * set came from and to the speculations it caused. The details view is fed through update, which
 * may have to wait for the formatter and so guards against calls that overtake each other.
 */
import {json} from '@codemirror/lang-json';
import {syntaxHighlighting} from '@codemirror/language';
import {EditorState} from '@codemirror/state';
import {lineNumbers} from '@codemirror/view';
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {formatScriptContent} from '#models/formatter/ScriptFormatter.ts';
import {DataElement, TemplateElement} from '#panels/application/components/TemplateElement.ts';
import {icon, linkButton, table} from '#panels/application/components/templates.ts';
import {AttemptViewWithFilter} from '#panels/application/forward/PreloadingForward.ts';
import {UIRequestLocation} from '#panels/network/forward/UIRequestLocation.ts';
import {highlightStyle} from '#ui/components/code_highlighter/CodeHighlighter.ts';
import {baseConfiguration} from '#ui/components/text_editor/config.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  clickToOpenInElements: 'Click to open in Elements panel',
  clickToOpenInNetwork: 'Click to open in Network panel',
  oneError: '1 error',
  showTheSpeculationsOfThis: 'Show the speculations of this rule set',
  rules: 'Rules',
  ruleSet: 'Rule set',
  status: 'Status',
} as const;
const str_ = i18n.registerUIStrings('panels/application/preloading/ruleSetElements', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type RuleSet = Protocol.Preload.RuleSet;

export interface RuleSetGridData {
  rows: Array<{ruleSet: RuleSet; title: string; summary: string}>;
  /**
   * Null matches no rule set, so no row is marked.
   */
  selectedId: string | null;
}

/**
 * The origin of the rule set decides what its title links to, tried in this order: a DOM node
 * leads to the Elements panel, a URL together with a request id leads to the Network panel, and a
 * rule set with neither stays plain text. One that has a URL but no request id is therefore not a
 * link.
 */
function locationCell(ruleSet: RuleSet, title: string): unknown {
  const {backendNodeId, url, requestId} = ruleSet;
  // The target is taken when the cell is drawn, and the click handlers below keep using it. It can
  // be missing, in which case a click does nothing.
  const target = TargetManager.instance().scopeTarget();
  const content = (iconName: string) =>
    html`<rorezuvu-icon name=${iconName} style="width: 16px; height: 16px; margin-right: 4px; color: inherit; vertical-align: text-bottom"></rorezuvu-icon>${title}`;
  // The comparison is with undefined rather than a test for truth, so that the number 0 would
  // still count as an id.
  if (backendNodeId !== undefined) {
    return linkButton(
      content('code-circle'),
      i18nString(UIStrings.clickToOpenInElements),
      () => target && reveal(new DeferredDOMNode(target, backendNodeId)),
      'reveal-in-elements',
    );
  }
  // The request is looked up on the click, not while drawing, so the cell can be shown before the
  // request is known. If it cannot be found, nothing is revealed.
  const revealRequest = () => {
    const request = target?.model(NetworkManager)?.requestForId(requestId ?? '');
    return request && reveal(UIRequestLocation.tab(request, 'preview', {clearFilter: false}));
  };
  return url && requestId
    ? linkButton(
        content('arrow-up-down-circle'),
        i18nString(UIStrings.clickToOpenInNetwork),
        revealRequest,
        'reveal-in-network',
      )
    : title;
}

/**
 * The error mark and the link are decided separately. Without an error there is only the link with
 * the summary; with "SourceIsNotJsonObject" there is only "1 error", as such a source yields no
 * rules whose speculations could be listed; with a different error both appear, side by side.
 */
function statusCell({id, errorType}: RuleSet, summary: string): unknown {
  return [
    errorType
      ? html`<span style="margin-right: 8px; color: var(--sys-color-error)">${i18nString(UIStrings.oneError)}</span>`
      : nothing,
    errorType === 'SourceIsNotJsonObject'
      ? nothing
      : linkButton(
          summary,
          i18nString(UIStrings.showTheSpeculationsOfThis),
          () => reveal(new AttemptViewWithFilter(id)),
          'reveal-preloads',
        ),
  ];
}

/** The speculation rule sets of a page. "select" carries the id of the chosen one. */
export class RuleSetGrid extends DataElement<RuleSetGridData> {
  /**
   * A click only emits the id. The marked row follows selectedId, so it moves when the owner hands
   * in new data, not by the click itself.
   */
  protected override templateFor({rows, selectedId}: RuleSetGridData): unknown {
    return html`<div class="page" jslog=${`${VisualLogging.pane('preloading-rules')}`}>${table({
      name: i18nString(UIStrings.rules),
      items: rows,
      key: ({ruleSet}) => ruleSet.id,
      isSelected: ({ruleSet}) => ruleSet.id === selectedId,
      onSelect: ({ruleSet}) => this.emitSelect(ruleSet.id),
      columns: [
        {
          id: 'rule-set',
          title: i18nString(UIStrings.ruleSet),
          weight: 30,
          cell: ({ruleSet, title}) => locationCell(ruleSet, title),
        },
        {
          id: 'status',
          title: i18nString(UIStrings.status),
          weight: 70,
          cell: ({ruleSet, summary}) => statusCell(ruleSet, summary),
        },
      ],
    })}</div>`;
  }
}

/** The source of one rule set, with its error. */
export class RuleSetDetailsView extends TemplateElement {
  /**
   * One editor serves the view for its whole life. The template inserts this same element on each
   * drawing, and update swaps the state inside it.
   */
  readonly #editor = new TextEditor();
  /**
   * Together with the flag below, this records what was asked for last, not necessarily what is on
   * screen: while the formatter runs, the editor still shows the previous text.
   */
  #ruleSet: RuleSet | null = null;
  #shouldPrettyPrint = false;

  async update(ruleSet: RuleSet, shouldPrettyPrint: boolean): Promise<void> {
    // Rule sets are compared by identity, so a new object with equal contents is processed again.
    // A repeated call returns at once even if the first is still formatting, so its promise does
    // not tell that the text is visible.
    if (ruleSet === this.#ruleSet && shouldPrettyPrint === this.#shouldPrettyPrint) {
      return;
    }
    // Both fields must be set before the await below, since the check after it relies on them to
    // notice a later call.
    this.#ruleSet = ruleSet;
    this.#shouldPrettyPrint = shouldPrettyPrint;
    const source = ruleSet.sourceText ?? '';
    // The await is reached only when there is something to format. Otherwise the method runs
    // through to the drawing without a pause.
    const doc =
      shouldPrettyPrint && source ? (await formatScriptContent('application/json', source)).formattedContent : source;
    // Drops a result that has been overtaken. If update(A, true) is waiting for the formatter when
    // update(B, false) arrives, B is drawn at once; when A resumes, it finds B in the field and
    // leaves the editor alone. Without this check the older text would replace the newer one.
    if (ruleSet === this.#ruleSet && shouldPrettyPrint === this.#shouldPrettyPrint) {
      this.#editor.style.cssText = 'flex: auto; min-height: 0';
      this.#editor.state = EditorState.create({
        doc,
        extensions: [
          baseConfiguration(doc),
          lineNumbers(),
          EditorState.readOnly.of(true),
          json(),
          syntaxHighlighting(highlightStyle),
        ],
      });
      // Drawing comes after the new state is set, so that the URL and the error change together
      // with the text.
      this.draw();
    }
  }

  protected override template(): unknown {
    // A rule set written into the page itself has no URL, so the URL of the inspected page stands
    // in for it. The same default applies before the first update, when there is no rule set at
    // all.
    const {url = TargetManager.instance().inspectedURL(), errorMessage} = this.#ruleSet ?? {};
    return html`<div class="page">
      <div class="bar">
        <div id="ruleset-url" class="ellipsis">${url}</div>
        ${errorMessage ? html`<div class="line top">${icon('cross-circle', 'bad')}<span id="error-message-text">${errorMessage}</span></div>` : nothing}
      </div>
      ${this.#editor}
    </div>`;
  }
}

// Registration has to happen before an instance is created, as the browser refuses to construct an
// element class it does not know. A second definition under the same name would throw.
customElements.define('rorezuvu-resources-ruleset-grid', RuleSetGrid);
customElements.define('rorezuvu-resources-ruleset-details-view', RuleSetDetailsView);
