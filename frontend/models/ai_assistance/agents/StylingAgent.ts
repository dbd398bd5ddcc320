/*
 * Lets an AI service study and change the styles of a selected element by running JavaScript on
 * the page. A reply's text becomes either an answer or a call of `gatherInformation`, whose
 * handler is `executeAction`. That method decides whether code may run, installs a style binding
 * around the run, and turns the observation into a result, an error or a request for approval. The
 * base class works with calls written as text, while its subclass swaps in another preamble and
 * parser for real function calls.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import {ClientFeature, type VureAnswer} from '#core/host/VureProtocol.ts';
import {countWtf8Bytes} from '#core/platform/StringUtilities.ts';
import {HostConfigQuenfoldExecutionMode} from '#core/root/HostConfig.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DebuggerModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {AgentType, ContextResponse} from '#models/ai_assistance/AgentResponse.ts';
import type {ChangeManager} from '#models/ai_assistance/ChangeManager.ts';
import {errorObservation, PAUSED_MESSAGE, SideEffectRefusal} from '#models/ai_assistance/PageFunctionRunner.ts';
import {runOnSelectedElement} from '#models/ai_assistance/runOnSelectedElement.ts';
import {StyleBindingScope} from '#models/ai_assistance/StyleBindingScope.ts';
import {type CallDisplay, type FunctionOutcome, type HandlerOptions, ParameterType} from './AgentFunction.ts';
import {type AgentOptions, AiAgent, type EmulatedCall, type ParsedAnswer, type ParsedResponse} from './AiAgent.ts';
import {describeElement} from './describeElement.ts';
import {parseStylingReply, parseSuggestions} from './parseStylingReply.ts';
import {STYLING_PREAMBLE, STYLING_PREAMBLE_WITH_FUNCTIONS} from './stylingPreamble.ts';

const MAX_EVALUATION_TIME = 5000;
/**
 * Counted in encoded bytes, not characters: 10,000 times "€" is 30,000 bytes and too long, while
 * exactly 25,000 bytes still pass.
 */
const MAX_OBSERVATION_BYTES = 25_000;

export interface StylingAgentOptions extends AgentOptions {
  changeManager: ChangeManager;
}

interface Observation {
  observation: string;
  /**
   * True if the code was refused for a possible side effect. `observation` then holds the reason,
   * which `executeAction` doesn't pass on.
   */
  sideEffect: boolean;
}

/** Change managers that are cleared when the page navigates. */
const followedManagers = new WeakSet<ChangeManager>();

/** The body of a function that runs the action and returns what it put into `data`. */
const bodyFor = (action: string) => `try {
  ${action}
  ;
  return typeof data === 'undefined' ? undefined : data;
} catch (error) {
  return error;
}`;

/** Answers questions about the styles of an element. It can run code in the page and change styles. */
export class StylingAgent extends AiAgent<DOMNode> {
  readonly type: AgentType = 'quenfold';
  readonly preamble: string = STYLING_PREAMBLE;
  readonly clientFeature = ClientFeature.VAVEZO_STYLING_AGENT;
  readonly #changeManager: ChangeManager;

  constructor(options: StylingAgentOptions) {
    super(options);
    this.#changeManager = options.changeManager;
    // Agents that share a manager add one listener between them, because the second finds the
    // manager in the set. Without this check, one page change would clear the same manager once
    // for each agent.
    if (!followedManagers.has(this.#changeManager)) {
      followedManagers.add(this.#changeManager);
      TargetManager.instance().addModelListener(
        ResourceTreeModel,
        'PrimaryPageChanged',
        () => void this.onPrimaryPageChanged(),
      );
    }
    this.declareFunction<CallDisplay>('gatherInformation', {
      description:
        'Runs JavaScript on the inspected page, to learn about the selected element and its surroundings or to change styles. Returns what the code put into the variable `data`.',
      parameters: {
        type: ParameterType.OBJECT,
        description: '',
        nullable: false,
        properties: {
          title: {type: ParameterType.STRING, description: 'What is done, in a few words', nullable: false},
          thought: {type: ParameterType.STRING, description: 'Why it is done', nullable: false},
          action: {type: ParameterType.STRING, description: 'The JavaScript to run', nullable: false},
        },
      },
      displayInfoFromArgs: ({title, thought, action}) => ({title, thought, action}),
      // An emulated call may have no action, as when the reply holds only a THOUGHT. Empty code
      // then runs and leaves `data` undefined.
      handler: ({action = ''}, options) => this.executeAction(action, options),
    });
  }

  get userTier(): string | undefined {
    return hostConfig.rorEzuvuQuenfold?.userTier;
  }

  get executionMode(): HostConfigQuenfoldExecutionMode {
    // Without a setting all scripts are allowed, but side effects still need approval in
    // `executeAction`.
    return hostConfig.rorEzuvuQuenfold?.executionMode ?? HostConfigQuenfoldExecutionMode.ALL_SCRIPTS;
  }

  get options(): {temperature?: number; modelId?: string} {
    const {temperature, modelId} = hostConfig.rorEzuvuQuenfold ?? {};
    return {temperature, modelId};
  }

  get multimodalInputEnabled(): boolean {
    return Boolean(hostConfig.rorEzuvuQuenfold?.multimodal);
  }

  /** The service writes function calls into its replies' text. */
  override get functionCallEmulationEnabled(): boolean {
    return true;
  }

  override parseTextResponse(text: string): ParsedResponse {
    return parseStylingReply(text);
  }

  override formatParsedAnswer({answer}: ParsedAnswer): string {
    return `ANSWER: ${answer}`;
  }

  override emulateFunctionCall({explanation, completed}: VureAnswer): EmulatedCall {
    const parsed = this.parseTextResponse(explanation);
    // Text without markers parses as an answer and isn't held back. A reply such as "THOUGHT: t"
    // has no `answer`: an action may still follow, so the call is made only once the reply is
    // completed.
    if ('answer' in parsed) {
      return 'no-function-call';
    }
    return completed ? {name: 'gatherInformation', args: {...parsed}} : 'wait-for-completion';
  }

  static describeElement(node: DOMNode): Promise<string> {
    return describeElement(node);
  }

  override async *handleContextDetails(
    selected: AgentContext<DOMNode> | null,
  ): AsyncGenerator<ContextResponse, void, void> {
    if (selected) {
      const text = await describeElement(selected.getItem());
      yield {type: 'context', title: 'Analyzing the selected element', details: [{title: 'Data used', text}]};
    }
  }

  override async enhanceQuery(
    query: string,
    selected: AgentContext<DOMNode> | null,
    hasImage: boolean,
  ): Promise<string> {
    const element = selected && `# Inspected element\n\n${await describeElement(selected.getItem())}`;
    const image = hasImage && 'The user has attached a screenshot of the visible part of the page.';
    return [element, image, `# User request\n\nQUERY: ${query}`].filter(Boolean).join('\n\n');
  }

  /** Forgets the changes, because the changed elements are gone. */
  async onPrimaryPageChanged(): Promise<void> {
    await this.#changeManager.clear();
  }

  /** Runs code. Code with possible side effects only runs if the options say that it is approved. */
  async executeAction(action: string, {signal, selected, approved}: HandlerOptions<DOMNode>): Promise<FunctionOutcome> {
    // Undefined means that no decision has been made yet, so only an explicit false is a refusal.
    if (approved === false) {
      return {error: errorObservation('User denied code execution with side effects.')};
    }
    if (this.executionMode === HostConfigQuenfoldExecutionMode.NO_SCRIPTS) {
      return {error: errorObservation('JavaScript execution is currently disabled.')};
    }
    const node = selected?.getItem();
    if (!node) {
      throw new Error('Target is not found for executing code');
    }
    if (node.domModel().target().model(DebuggerModel)?.selectedCallFrame()) {
      return {error: errorObservation(PAUSED_MESSAGE)};
    }
    const scope = new StyleBindingScope(this.#changeManager, this.id, node);
    // The installation is inside the `try` so that `uninstall` runs even if it fails halfway, and
    // also before a return below hands over its outcome.
    try {
      await scope.install();
      // With `approved` undefined the run stops at a side effect; only a run with `approved` true
      // lets it happen.
      const {observation, sideEffect} = await this.generateObservation(action, node, {throwOnSideEffect: !approved});
      if (!sideEffect) {
        return {result: observation};
      }
      // Checked after the run, because code without side effects is allowed in this mode and has
      // already returned its result.
      if (this.executionMode === HostConfigQuenfoldExecutionMode.SIDE_EFFECT_FREE_SCRIPTS_ONLY) {
        return {error: errorObservation('JavaScript execution that modifies the page is currently disabled.')};
      }
      return signal?.aborted ? {error: errorObservation('evaluation has been cancelled')} : {requiresApproval: true};
    } finally {
      await scope.uninstall();
    }
  }

  async generateObservation(
    action: string,
    node: DOMNode,
    {throwOnSideEffect}: {throwOnSideEffect: boolean},
  ): Promise<Observation> {
    // The page can't check code that runs after an `await`.
    if (throwOnSideEffect && /\b(async|await)\b/.test(action)) {
      // Style changes come this way: `await setElementStyles($0, {color: 'red'})` matches before
      // anything runs and so needs approval first. The test reads plain text, so the word in a
      // string matches too.
      return {observation: 'A part of the code runs later', sideEffect: true};
    }
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      // The action shares a block with the `return` in `bodyFor`, so its `const data = 1` is
      // visible to `typeof data`. What the action throws is returned as a value.
      const result = await Promise.race([
        runOnSelectedElement(bodyFor(action), node, {throwOnSideEffect}),
        new Promise<never>((_resolve, reject) => {
          const error = new Error('Script execution exceeded the maximum allowed time.');
          timer = setTimeout(() => reject(error), MAX_EVALUATION_TIME);
        }),
      ]);
      const size = countWtf8Bytes(result);
      userMetrics.quenfoldEvalResponseSize(size);
      if (size > MAX_OBSERVATION_BYTES) {
        // Caught below, like the timeout, so `executeAction` passes the message on as a result.
        throw new Error('Output exceeded the maximum allowed length.');
      }
      return {observation: result, sideEffect: false};
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      // Only a `SideEffectRefusal` can lead to a request for approval; any other failure becomes
      // the text of an observation.
      return error instanceof SideEffectRefusal
        ? {observation: message, sideEffect: true}
        : {observation: errorObservation(message), sideEffect: false};
    } finally {
      // After a quick run the timer would otherwise stay pending for up to 5 seconds.
      clearTimeout(timer);
    }
  }
}

/** A styling agent for services that support function calls. */
export class StylingAgentWithFunctionCalling extends StylingAgent {
  /**
   * Set only after the constructor of `StylingAgent` has returned, so code in that constructor
   * would still see the other preamble.
   */
  override readonly preamble = STYLING_PREAMBLE_WITH_FUNCTIONS;

  override get functionCallEmulationEnabled(): boolean {
    return false;
  }

  /** The reply is a plain answer, with the suggestions in its last line. */
  override parseTextResponse(text: string): ParsedResponse {
    // "Fix it." followed by a line `SUGGESTIONS: ["Why?"]` gives the answer "Fix it." and one
    // suggestion. Without such a line the whole text is the answer, and the empty list parses to
    // undefined. The result always has an `answer`, so `emulateFunctionCall` finds no call in it.
    const [, answer = text, list = ''] = /^(.*?)^SUGGESTIONS:([^\n]*)\s*$/ms.exec(text) ?? [];
    return {answer: answer.trim(), suggestions: parseSuggestions(list)};
  }

  override formatParsedAnswer({answer}: ParsedAnswer): string {
    return answer;
  }
}
