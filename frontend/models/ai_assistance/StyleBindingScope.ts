/*
 * Connects a function in the page to the change manager. The page calls a binding with the number
 * of a request; this side fetches the arguments and the element for that number, finds out which
 * rule styles the element, adds the change, and then settles the request in the page. Requests are
 * handled one at a time. `install` must complete before agents' code relies on the function, and
 * `uninstall` ends the listening.
 */
import {Mutex} from '#core/common/async/Mutex.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {CSSModel, DOMModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {aiWorldOf, evaluate, frameOf} from './aiWorld.ts';
import type {ChangeManager, StyleChange} from './ChangeManager.ts';
import {AI_BINDING_NAME, AI_CLASS_PREFIX, defineStyleFunctions} from './pageScripts.ts';

/**
 * Where a change belongs in the page's own styles. The location is absent if the selector was
 * derived from the node itself.
 */
type StyledPlace = Pick<StyleChange, 'selector' | 'sourceLocation'>;

/** While it is installed, agents' code in the page can change styles with `setElementStyles`. */
export class StyleBindingScope {
  readonly #changeManager: ChangeManager;
  readonly #groupId: string;
  readonly #target: Target;
  readonly #frameId: Protocol.Page.FrameId;
  /**
   * Makes a request wait until the one before it has been answered.
   */
  readonly #mutex = new Mutex();
  #listeners: EventDescriptor[] = [];

  /** Serves the frame of the node. */
  constructor(changeManager: ChangeManager, groupId: string, node: DOMNode) {
    this.#changeManager = changeManager;
    this.#groupId = groupId;
    this.#target = node.domModel().target();
    this.#frameId = frameOf(node);
  }

  async install(): Promise<void> {
    const context = await aiWorldOf(this.#target, this.#frameId);
    // Listening starts before the binding and the page functions exist, so even the first call is
    // heard. The context id keeps out calls from other frames and worlds.
    this.#listeners.push(
      context.runtimeModel.addEventListener('BindingCalled', ({data: {name, payload, executionContextId}}) => {
        // Check the payload strictly, because it becomes part of an expression.
        if (name === AI_BINDING_NAME && executionContextId === context.id && /^\d+$/.test(payload)) {
          void this.#mutex.run(() => this.#answerStyleCall(context, payload));
        }
      }),
    );
    await context.runtimeModel.agent.invoke_addBinding({name: AI_BINDING_NAME, executionContextId: context.id});
    // The names are quoted as literals. Inserting the array into the template joins them with a
    // comma, which makes them two arguments.
    const names = [AI_BINDING_NAME, AI_CLASS_PREFIX].map(name => JSON.stringify(name));
    await evaluate(context, `(${defineStyleFunctions})(${names})`);
  }

  async uninstall(): Promise<void> {
    removeEventListeners(this.#listeners);
    this.#listeners = [];
    // The target may no longer have a runtime model, and then there is no binding to remove.
    await this.#target.model(RuntimeModel)?.agent.invoke_removeBinding({name: AI_BINDING_NAME});
  }

  /** The call fails in the page when the styles could not be changed. */
  async #answerStyleCall(context: ExecutionContext, id: string): Promise<void> {
    let answer: string;
    try {
      // For the payload 3 this gives `respond(3, "…")`. `JSON.stringify` turns the text into a
      // literal, so quotes or line breaks in it can't break the expression.
      answer = `respond(${id}, ${JSON.stringify(await this.#changeStyles(context, id))})`;
    } catch (error) {
      answer = `fail(${id}, ${JSON.stringify(error instanceof Error ? error.message : String(error))})`;
    }
    // A failure to deliver the answer is only logged, as there is no one left in the page to tell.
    await evaluate(context, `quenfold.${answer}`).catch(error => console.error(error));
  }

  async #changeStyles(context: ExecutionContext, id: string): Promise<string> {
    const cssModel = this.#target.model(CSSModel);
    if (!cssModel) {
      throw new Error('CSSModel is not found');
    }
    // The arguments arrive as JSON text, the element as a remote handle that has to be released
    // below.
    const [args, element] = await Promise.all([
      evaluate(context, `quenfold.getArgs(${id})`),
      evaluate(context, `quenfold.getElement(${id})`, false),
    ]);
    const {className, styles}: Pick<StyleChange, 'className' | 'styles'> = JSON.parse(args.value as string);
    let place: StyledPlace = {selector: ''};
    try {
      // A failed lookup doesn't stop the change. It is still tied to the element by its class
      // name, just without a place in the page's styles.
      place = await this.#placeOf(cssModel, element);
    } catch (error) {
      console.error(error);
    } finally {
      element.release();
    }
    // Resolves with the new text of the frame's sheet, which becomes the answer to the page. For a
    // class name that is already known, the manager merges the styles and keeps the earlier
    // selector and location.
    return this.#changeManager.addChange(cssModel, this.#frameId, {
      groupId: this.#groupId,
      className,
      styles,
      ...place,
    });
  }

  async #placeOf(cssModel: CSSModel, element: RemoteObject): Promise<StyledPlace> {
    const node = element.objectId && (await this.#target.model(DOMModel)?.pushNodeToFrontend(element.objectId));
    if (!node) {
      throw new Error('Node is not found');
    }
    try {
      const matchedStyles = await cssModel.getMatchedStyles(node.id);
      const rule = matchedStyles && StyleBindingScope.getStyleRuleFromMatchesStyles(matchedStyles);
      const selector = rule && StyleBindingScope.getSelectorsFromStyleRule(rule, matchedStyles);
      const sourceLocation = rule && StyleBindingScope.getSourceLocation(rule);
      // Both are needed. A rule's selector without a location is dropped in favour of the node's
      // simple selector.
      if (selector && sourceLocation) {
        return {selector, sourceLocation};
      }
    } catch (error) {
      console.warn(error);
    }
    return {selector: StyleBindingScope.getSelectorForNode(node)};
  }

  /** The rule with the highest priority that the page's author wrote for the node itself. */
  static getStyleRuleFromMatchesStyles(matchedStyles: CSSMatchedStyles): CSSStyleRule | undefined {
    // The first suitable rule wins, so this relies on the styles being ordered by falling
    // priority. The first browser or inherited style ends the search.
    for (const style of matchedStyles.nodeStyles()) {
      const rule = style.parentRule;
      // Selectors of inherited styles match ancestors, not the node.
      if (rule?.isUserAgent() || matchedStyles.isInherited(style)) {
        return undefined;
      }
      // Skips inline styles and rules that earlier changes created, which nest inside a class with
      // the prefix. A rule that lists several selectors still counts if one of them lacks the
      // prefix.
      if (
        style.type !== 'Inline' &&
        rule instanceof CSSStyleRule &&
        !rule.nestingSelectors?.[0]?.includes(AI_CLASS_PREFIX) &&
        !rule.selectors.every(({text}) => text.includes(AI_CLASS_PREFIX))
      ) {
        return rule;
      }
    }
    return undefined;
  }

  /** The most specific of the selectors that match. */
  static getSelectorsFromStyleRule(rule: CSSStyleRule, matchedStyles: CSSMatchedStyles): string {
    // Compares `a` first and `b` only on a tie, so a selector with a=1, b=0 comes before one with
    // a=0, b=3.
    const [selector] = matchedStyles
      .getMatchingSelectors(rule)
      .map(index => rule.selectors[index])
      .filter(({text}) => !text.includes(AI_CLASS_PREFIX))
      .sort(({specificity: one}, {specificity: other}) =>
        one && other ? other.a - one.a || other.b - one.b : Number(Boolean(one)) - Number(Boolean(other)),
      );
    // In the agents' sheet this text is placed inside another rule, where a leftover `&` would
    // refer to that rule's class instead of its former parent.
    return selector?.text.replaceAll(':visited', '').replaceAll('&', '').trim() ?? '';
  }

  static getSelectorForNode(node: DOMNode): string {
    // `div.card` plus a class with the prefix becomes `div.card` again. If nothing remains, the
    // tag name is used.
    const selector = node
      .simpleSelector()
      .split('.')
      .filter(part => !part.startsWith(AI_CLASS_PREFIX))
      .join('.');
    return selector || node.localName();
  }

  static getSourceLocation(rule: CSSStyleRule): string | undefined {
    const header = rule.header();
    const range = rule.selectorRange();
    if (!header || !range) {
      return undefined;
    }
    // The range is relative to the style sheet, so the header converts it before the workspace
    // looks up the location to show.
    const line = header.lineNumberInSource(range.startLine);
    const column = header.columnNumberInSource(range.startLine, range.startColumn);
    const location = CSSWorkspaceBinding.instance().rawLocationToUILocation(new CSSLocation(header, line, column));
    return location?.linkText(true, true);
  }
}
