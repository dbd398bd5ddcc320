/*
 * Turns the origin trials of a frame into a tree that can be expanded from trial to token to the
 * details of the token. Plain functions build the nodes, and each node carries its own renderer.
 * Badges and token details are custom elements, which bring the stylesheet along into the tree.
 * Data flows one way, from the list of trials down to the rows, and setting new data builds all
 * nodes again.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {icon, type Tone} from '#panels/application/components/templates.ts';
import type {TreeNode} from '#ui/components/tree_outline/TreeOutlineUtils.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import styles from './OriginTrialTreeView.css?inline';
import '#ui/components/tree_outline/TreeOutline.ts';

const UIStrings = {
  trialName: 'Trial Name',
  origin: 'Origin',
  expiryTime: 'Expiry Time',
  usageRestriction: 'Usage Restriction',
  thirdParty: 'Third Party',
  subdomainMatching: 'Subdomain Matching',
  tokenStatus: 'Token Status',
  rawToken: 'Raw Token',
  token: 'Token',
  tokens: '{PH1} tokens',
  noTrialTokens: 'No trial tokens',
} as const;
const str_ = i18n.registerUIStrings('panels/application/frames/OriginTrialTreeView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Token = Protocol.Page.OriginTrialTokenWithStatus;

export class Badge extends DataElement<{text: string; tone: Tone}> {
  constructor() {
    super(styles);
  }

  protected override templateFor({text, tone}: {text: string; tone: Tone}): unknown {
    return html`<span class="badge ${tone}">${text}</span>`;
  }
}

/**
 * The margin and display are set inline on the element itself, as they concern its place in the
 * surrounding line.
 */
const badge = (text: string, tone: Tone) =>
  html`<rorezuvu-resources-origin-trial-tree-view-badge style="display: inline-block; margin-inline: 4px" .data=${{text, tone}}></rorezuvu-resources-origin-trial-tree-view-badge>`;
/**
 * Any status but `Success` counts as bad, including one that this code does not know.
 */
const tokenBadge = ({status}: Token) => badge(status, status === 'Success' ? 'good' : 'bad');

export class OriginTrialTokenRows extends DataElement<Token> {
  constructor() {
    super(styles);
  }

  protected override templateFor(token: Token): unknown {
    // A token that could not be parsed has no parsed part. `fields` is then undefined, and only
    // the status is drawn.
    const {status, parsedToken: parsed} = token;
    // An error is marked on the very field that the status blames: the origin for `WrongOrigin`,
    // the time for `Expired`.
    const field = (name: string, value: unknown, isError = false) =>
      html`<div class="subtle">${name}</div><div>${isError ? html`<b class="bad">${value}</b>` : value}</div>`;
    const format = new Intl.DateTimeFormat(RorEzuvuLocale.instance().locale, {dateStyle: 'long', timeStyle: 'long'});
    // The expiry time is in seconds, while the formatter expects milliseconds: 86400 becomes
    // 86400000, one day after the epoch. The name of the trial is listed only if the browser does
    // not know the trial.
    const fields = parsed && [
      status === 'UnknownTrial' ? field(i18nString(UIStrings.trialName), parsed.trialName) : nothing,
      field(i18nString(UIStrings.origin), parsed.origin, status === 'WrongOrigin'),
      field(i18nString(UIStrings.expiryTime), format.format(parsed.expiryTime * 1000), status === 'Expired'),
      field(i18nString(UIStrings.usageRestriction), parsed.usageRestriction),
      field(i18nString(UIStrings.thirdParty), String(parsed.isThirdParty)),
      field(i18nString(UIStrings.subdomainMatching), String(parsed.matchSubDomains)),
    ];
    return html`<div class="fields">${field(i18nString(UIStrings.tokenStatus), tokenBadge(token))}${fields}</div>`;
  }
}

/**
 * A node without children gets undefined instead of a function, which marks it as a leaf.
 * Otherwise the tree would offer to expand a node with nothing in it.
 */
function node(
  id: string,
  draw: (isExpanded: boolean) => unknown,
  children: Array<TreeNode<string>> = [],
): TreeNode<string> {
  return {
    id,
    treeNodeData: id,
    renderer: (_node, {isExpanded}) => draw(isExpanded),
    children: children.length ? async () => children : undefined,
  };
}

/**
 * All three nodes stem from the same raw text, so a different prefix for each keeps their ids
 * apart.
 */
function detailNodes(token: Token): Array<TreeNode<string>> {
  const raw = token.rawTokenText;
  return [
    node(
      `TokenDetailsNode#${raw}`,
      () =>
        html`<rorezuvu-resources-origin-trial-token-rows .data=${token}></rorezuvu-resources-origin-trial-token-rows>`,
    ),
    node(`TokenRawTextContainerNode#${raw}`, () => i18nString(UIStrings.rawToken), [
      node(`TokenRawTextNode#${raw}`, () => html`<div style="word-break: break-all; white-space: normal">${raw}</div>`),
    ]),
  ];
}

/**
 * A single token needs no level of its own: its details hang directly below the trial. With three
 * tokens, the trial shows a badge with the number 3 and has three token nodes. With none, the list
 * of children is empty and the trial is a leaf.
 */
function trialNode({trialName, status, tokensWithStatus: tokens}: Protocol.Page.OriginTrial): TreeNode<string> {
  const hasSeveral = tokens.length > 1;
  // The badge is drawn only while the node is collapsed, because the expanded details start with
  // the same status.
  const tokenNode = (token: Token) =>
    node(
      `TokenNode#${token.rawTokenText}`,
      isExpanded => [i18nString(UIStrings.token), isExpanded ? nothing : tokenBadge(token)],
      detailNodes(token),
    );
  return node(
    `OriginTrialTreeNode#${trialName}`,
    () => [
      trialName,
      badge(status, status === 'Enabled' ? 'good' : 'bad'),
      hasSeveral ? badge(i18nString(UIStrings.tokens, {PH1: tokens.length}), 'subtle') : nothing,
    ],
    hasSeveral ? tokens.map(tokenNode) : tokens.flatMap(detailNodes),
  );
}

/** The origin trials of a frame, with the tokens that the page has given for each. */
export class OriginTrialTreeView extends DataElement<{trials: Protocol.Page.OriginTrial[]}> {
  protected override templateFor({trials}: {trials: Protocol.Page.OriginTrial[]}): unknown {
    // The default renderer is never needed, since every node made here has its own.
    return trials.length
      ? html`<rorezuvu-tree-outline .data=${{tree: trials.map(trialNode), defaultRenderer: () => nothing}}></rorezuvu-tree-outline>`
      : html`<div class="line subtle">${icon('clear')}${i18nString(UIStrings.noTrialTokens)}</div>`;
  }
}

// The templates above refer to these elements by tag name, so the names here and there must match.
customElements.define('rorezuvu-resources-origin-trial-tree-view-badge', Badge);
customElements.define('rorezuvu-resources-origin-trial-token-rows', OriginTrialTokenRows);
customElements.define('rorezuvu-resources-origin-trial-tree-view', OriginTrialTreeView);
