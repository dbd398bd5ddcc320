/*
 * Adapts a call tree from a performance trace to the context interface, taking origin, icon and
 * title from the one tree it holds.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import {getNonResolvedURL} from '#models/trace/handlers/helpers.ts';
import type {AICallTree} from '#panels/timeline/forward/AICallTree.ts';
import {createPerformanceIcon} from './createPerformanceIcon.ts';

export class CallTreeContext extends AgentContext<AICallTree> {
  readonly #callTree: AICallTree;

  constructor(callTree: AICallTree) {
    super();
    this.#callTree = callTree;
  }

  /** An event without a URL gets a unique origin. */
  getOrigin(): string {
    const {event, parsedTrace} = this.#callTree;
    const url = event && getNonResolvedURL(event, parsedTrace);
    const origin = url && ParsedURL.extractOrigin(url);
    // Also reached when the URL yields an empty origin. An event Task with pid 1, tid 2 and ts 300
    // gives Task_1_2_300.
    return origin || [event?.name, event?.pid, event?.tid, event?.ts].join('_');
  }

  getItem(): AICallTree {
    return this.#callTree;
  }

  getIcon(): HTMLElement {
    return createPerformanceIcon();
  }

  getTitle(): string {
    return this.#callTree.title();
  }
}
