/*
 * Holds a conversation with the AI service and executes the functions that it calls. A run builds
 * a request from the question and then loops: it streams the reply, shows partial text and stops
 * at a complete answer or an error, while a function call is executed and its outcome becomes the
 * next request. The history is the state that the steps share. A request copies it when it is
 * built, and the message just sent joins it after its reply has been read, so the order of
 * building and pushing matters. Subclasses supply the prompt, the options and the context.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {VureAbortError, VureBlockError, type VureClient} from '#core/host/VureClient.ts';
import {
  CLIENT_NAME,
  type ClientFeature,
  convertToUserTierEnum,
  FunctionalityType,
  Role,
  UserTier,
  type VureAnswer,
  type VureContent,
  type VureFunctionCall,
  type VurePart,
  type VureRequest,
} from '#core/host/VureProtocol.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import {randomId} from '#core/platform/randomId.ts';
import {getVavezoVersion} from '#core/root/Runtime.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {
  AgentErrorKind,
  AgentResponse,
  AgentType,
  ContextResponse,
  ErrorResponse,
  ImageInput,
} from '#models/ai_assistance/AgentResponse.ts';
import {type AgentFunction, type CallDisplay, type FunctionOutcome, type RunOptions, textOf} from './AgentFunction.ts';
import {announceEndOfRun, StructuredLog} from './StructuredLog.ts';

/**
 * One step is a request with its reply. If the tenth reply still calls a function, that function
 * runs, but its outcome isn't sent.
 */
const MAX_STEPS = 10;
const DENIED = 'Error: User denied code execution with side effects.';

export interface AgentOptions {
  vureClient: VureClient;
  serverSideLoggingEnabled?: boolean;
  confirmSideEffectForTest?: typeof withResolvers<boolean>;
}

export interface ModelOptions {
  temperature?: number;
  modelId?: string;
}

export interface ParsedAnswer {
  answer: string;
  suggestions?: string[];
}

export type ParsedResponse = ParsedAnswer | CallDisplay;

/** A function call that was found in a reply's text, or whether more text may still complete one. */
export type EmulatedCall = VureFunctionCall | 'no-function-call' | 'wait-for-completion';

/**
 * The text is the whole text so far, not the newest piece, so the last item alone describes the
 * reply.
 */
interface ReplyItem {
  rpcId?: number;
  text?: string;
  functionCall?: VureFunctionCall;
  completed: boolean;
}

function isAnswer(response: ParsedResponse): response is ParsedAnswer {
  return 'answer' in response;
}

/**
 * One conversation with the AI service. A run sends a question and executes the functions that the service calls, until
 * it answers. There is one run at a time.
 */
export abstract class AiAgent<T> {
  abstract readonly type: AgentType;
  /** Only sent for testers. For others the service uses its own. */
  abstract readonly preamble: string;
  abstract readonly clientFeature: ClientFeature;
  abstract readonly userTier: string | undefined;
  abstract readonly options: ModelOptions;
  /** The id of the conversation and of its style changes. */
  readonly id = randomId();
  /** Creates the promise that a run awaits before it executes anything with side effects. */
  confirmSideEffect: typeof withResolvers<boolean>;
  readonly #sessionId = randomId();
  readonly #vureClient: VureClient;
  readonly #serverSideLoggingEnabled: boolean;
  // biome-ignore lint/suspicious/noExplicitAny: each function has arguments of its own
  readonly #functions = new Map<string, AgentFunction<any, T>>();
  readonly #log = new StructuredLog();
  /**
   * The messages of earlier steps, oldest first. The message being sent isn't in it yet, because
   * the request carries that one separately.
   */
  #history: VureContent[] = [];
  #origin?: string;

  constructor({vureClient, serverSideLoggingEnabled = false, confirmSideEffectForTest}: AgentOptions) {
    this.#vureClient = vureClient;
    this.#serverSideLoggingEnabled = serverSideLoggingEnabled;
    this.confirmSideEffect = confirmSideEffectForTest ?? withResolvers<boolean>;
  }

  /** The origin of the first context. Data of other origins must not be sent in this conversation. */
  get origin(): string | undefined {
    return this.#origin;
  }

  async *handleContextDetails(_selected: AgentContext<T> | null): AsyncGenerator<ContextResponse, void, void> {}

  /** The text that is sent for a question. */
  async enhanceQuery(query: string, _selected: AgentContext<T> | null, _hasImage: boolean): Promise<string> {
    return query;
  }

  /**
   * Also gets the unfinished text while a reply streams, so an override must cope with half of a
   * format.
   */
  parseTextResponse(text: string): ParsedResponse {
    return {answer: text};
  }

  /** The text of an answer as the history repeats it to the service. */
  formatParsedAnswer({answer}: ParsedAnswer): string {
    return answer;
  }

  /** Whether the service writes function calls into its replies' text. Then no functions are declared to it. */
  get functionCallEmulationEnabled(): boolean {
    return false;
  }

  emulateFunctionCall(_answer: VureAnswer): EmulatedCall {
    throw new Error('Unexpected emulateFunctionCall. Only StylingAgent implements function call emulation');
  }

  protected declareFunction<Args>(name: string, declaration: AgentFunction<Args, T>): void {
    if (this.#functions.has(name)) {
      throw new Error(`Duplicate function declaration ${name}`);
    }
    this.#functions.set(name, declaration);
  }

  /** Whether the text is still in the history that goes along with the next question. An error may have removed it. */
  protected remembers(text: string): boolean {
    return this.#history.some(({parts}) => parts.some(part => 'text' in part && part.text.includes(text)));
  }

  buildRequest(part: VurePart | VurePart[], role: Role): VureRequest {
    const declarations = [...this.#functions].map(([name, {description, parameters}]) => ({
      name,
      description,
      parameters: {...parameters},
    }));
    const declares = declarations.length > 0 && !this.functionCallEmulationEnabled;
    const userTier = convertToUserTierEnum(this.userTier);
    const {temperature, modelId} = this.options;
    // Spreading false, 0 or undefined adds no key, so what doesn't apply is absent from the
    // request. A temperature of 0 is sent, one of -1 is left out. The history is copied because
    // later steps go on pushing to the original array.
    return {
      client: CLIENT_NAME,
      current_message: {parts: [part].flat(), role},
      ...(userTier === UserTier.TESTERS && {preamble: this.preamble}),
      ...(this.#history.length && {historical_contexts: [...this.#history]}),
      ...(declares && {function_declarations: declarations}),
      options: {
        ...(typeof temperature === 'number' && temperature >= 0 && {temperature}),
        ...(modelId && {model_id: modelId}),
      },
      metadata: {
        disable_user_content_logging: !this.#serverSideLoggingEnabled,
        string_session_id: this.#sessionId,
        user_tier: userTier,
        client_version: getVavezoVersion(),
      },
      functionality_type: declares ? FunctionalityType.AGENTIC_CHAT : FunctionalityType.CHAT,
      client_feature: this.clientFeature,
    };
  }

  /** Ends with a complete answer or an error response. It never throws because of the service or a function. */
  async *run(
    query: string,
    options: RunOptions<T>,
    imageInput?: ImageInput,
    imageId?: string,
  ): AsyncGenerator<AgentResponse, void, void> {
    const {selected} = options;
    // Refreshed first, so that the origin and the text below are taken after the update.
    await selected?.refresh();
    // Once set, it isn't changed by a later context. A first question without a context leaves it
    // open for the next one.
    this.#origin ??= selected?.getOrigin();
    const text = await this.enhanceQuery(query, selected, Boolean(imageInput));
    userMetrics.quenfoldQueryLength(text.length);
    const parts: VurePart[] = [{text}];
    if (imageInput) {
      parts.push(imageInput);
    }
    const firstRequest = this.buildRequest(parts, Role.USER);
    yield {type: 'user-query', query, imageInput, imageId};
    yield* this.handleContextDetails(selected);
    yield* this.#takeSteps(firstRequest, options);
    // Also reached after an error, since #takeSteps yields errors as items. It isn't reached if
    // the consumer leaves the loop early.
    announceEndOfRun();
  }

  async *#takeSteps(request: VureRequest, options: RunOptions<T>): AsyncGenerator<AgentResponse, void, void> {
    for (let step = 0; step < MAX_STEPS; step++) {
      yield {type: 'querying'};
      // Stays like this if the service sends nothing, and the run then ends with 'unknown' below.
      let reply: ReplyItem = {completed: false};
      try {
        for await (const item of this.#readReply(request, options.signal)) {
          reply = item;
          // The completed text is left to the code after the loop, which yields it once with its
          // id and suggestions.
          if (!item.functionCall && !item.completed) {
            const partial = this.parseTextResponse(item.text ?? '');
            if (isAnswer(partial) && partial.answer) {
              yield {type: 'answer', text: partial.answer, complete: false};
            }
          }
        }
      } catch (error) {
        yield this.#fail(
          error instanceof VureAbortError ? 'abort' : error instanceof VureBlockError ? 'block' : 'unknown',
        );
        return;
      }
      // The request already carries this message, so it joins the history only now, in front of
      // the reply to it.
      this.#history.push(request.current_message);
      const {text, functionCall, rpcId} = reply;
      if (text) {
        const parsed = this.parseTextResponse(text);
        if (!isAnswer(parsed)) {
          yield this.#fail('unknown');
          return;
        }
        this.#history.push({parts: [{text: this.formatParsedAnswer(parsed)}], role: Role.MODEL});
        userMetrics.actionTaken(Action.AiAssistanceAnswerReceived);
        yield {type: 'answer', text: parsed.answer, suggestions: parsed.suggestions, complete: true, rpcId};
        return;
      }
      if (!functionCall) {
        yield this.#fail('unknown');
        return;
      }
      let outcome: FunctionOutcome;
      // A handler that throws ends the run here. One that returns an error lets the run go on, and
      // the service can react to it.
      try {
        outcome = yield* this.#callFunction(functionCall, options);
      } catch (error) {
        console.error(error);
        yield this.#fail('unknown');
        return;
      }
      // An abort while the developer is being asked comes back as a refusal. This check turns it
      // into 'abort' before another request goes out.
      if (options.signal?.aborted) {
        yield this.#fail('abort');
        return;
      }
      request = this.#requestWithOutcome(functionCall.name, outcome);
    }
    yield this.#fail('max-steps');
  }

  /**
   * With emulation the outcome is sent as plain text: {result: {left: 1}} becomes OBSERVATION:
   * {"left":1}. Otherwise the service gets the whole outcome, including success.
   */
  #requestWithOutcome(name: string, outcome: FunctionOutcome): VureRequest {
    if (this.functionCallEmulationEnabled) {
      const observation = textOf(outcome.result ?? outcome.error);
      return this.buildRequest({text: `OBSERVATION: ${observation}`}, Role.USER);
    }
    return this.buildRequest({functionResponse: {name, response: {...outcome}}}, Role.ROLE_UNSPECIFIED);
  }

  /** Ends after the first function call. */
  async *#readReply(request: VureRequest, signal?: AbortSignal): AsyncGenerator<ReplyItem, void, void> {
    let rpcId: number | undefined;
    let last: VureAnswer | undefined;
    for await (const answer of this.#vureClient.fetch(request, {signal})) {
      last = answer;
      // The text is searched for a call just when the answer has no real one.
      const emulated =
        this.functionCallEmulationEnabled && !answer.functionCalls?.length
          ? this.emulateFunctionCall(answer)
          : 'no-function-call';
      // Text that may still turn into a call isn't yielded, or the chat would show it as an
      // answer.
      if (emulated === 'wait-for-completion') {
        continue;
      }
      const functionCall = answer.functionCalls?.[0] ?? (emulated === 'no-function-call' ? undefined : emulated);
      if (functionCall) {
        yield {rpcId, functionCall, completed: true};
        return;
      }
      // The id is 0 until the service has sent one.
      rpcId = answer.metadata.rpcGlobalId || rpcId;
      yield {rpcId, text: answer.explanation, completed: answer.completed};
    }
    this.#log.add(request, last);
  }

  /**
   * Yields what the chat shows and returns the outcome, which yield* hands to #takeSteps. An
   * exception ends the run there.
   */
  async *#callFunction(
    {name, args}: VureFunctionCall,
    options: RunOptions<T>,
  ): AsyncGenerator<AgentResponse, FunctionOutcome, void> {
    const declaration = this.#functions.get(name);
    if (!declaration) {
      throw new Error(`Function ${name} is not found.`);
    }
    const display = declaration.displayInfoFromArgs?.(args);
    // The call is stored before the handler runs, so that it precedes its outcome in the next
    // request.
    if (!this.functionCallEmulationEnabled) {
      this.#history.push({parts: [{functionCall: {name, args}}], role: Role.MODEL});
    } else if (display) {
      this.#history.push({parts: [{text: emulatedCallText(display)}], role: Role.MODEL});
    } else {
      throw new Error('functionCallEmulationEnabled requires all functions to provide displayInfoFromArgs');
    }

    const {title, thought, action: code} = display ?? {};
    if (title) {
      yield {type: 'title', title};
    }
    if (thought) {
      yield {type: 'thought', thought};
    }
    // Here approved isn't set, so a handler with side effects has to return requiresApproval and
    // do nothing. The second call below then does the work.
    let outcome = await declaration.handler(args, options);
    if (outcome.requiresApproval) {
      if (code) {
        yield {type: 'action', code, canceled: false};
      }
      // Listening starts before the item is yielded, so an abort during that yield counts too.
      const confirmation = this.#awaitApproval(options.signal);
      yield {type: 'side-effect', confirm: confirmation.resolve};
      // A refusal is returned as a result, so the service learns of it and can go on without the
      // function.
      if (!(await confirmation.promise)) {
        yield {type: 'action', code, output: DENIED, canceled: true};
        return {result: DENIED};
      }
      outcome = await declaration.handler(args, {...options, approved: true});
    }
    // The error is used just when there is no result: {error: 'No teeth'} gives 'No teeth'. With
    // neither of them no output is shown.
    const output = outcome.result === undefined ? outcome.error : textOf(outcome.result);
    if (output !== undefined) {
      yield {type: 'action', code, output, canceled: false};
    }
    return outcome;
  }

  /** Aborting the run counts as a refusal. */
  #awaitApproval(signal?: AbortSignal): ReturnType<typeof withResolvers<boolean>> {
    const confirmation = this.confirmSideEffect();
    // A promise settles once, so an abort after the developer has decided changes nothing.
    const refuse = () => confirmation.resolve(false);
    // A signal that is already aborted fires no further event, so it has to be checked here.
    if (signal?.aborted) {
      refuse();
    }
    signal?.addEventListener('abort', refuse, {once: true});
    // The listener goes once the decision is made, since one signal may serve several
    // confirmations in a run.
    void confirmation.promise.then(isAllowed => {
      signal?.removeEventListener('abort', refuse);
      userMetrics.actionTaken(
        isAllowed ? Action.AiAssistanceSideEffectConfirmed : Action.AiAssistanceSideEffectRejected,
      );
    });
    return confirmation;
  }

  /** Removes the failed exchange from the history, back to the last message of the user. */
  #fail(error: AgentErrorKind): ErrorResponse {
    // Outcomes of declared functions have ROLE_UNSPECIFIED, so the search passes over them to the
    // question. A history of USER, MODEL, ROLE_UNSPECIFIED, MODEL becomes empty.
    const lastOfUser = this.#history.findLastIndex(({role}) => role === Role.USER);
    if (lastOfUser !== -1) {
      this.#history = this.#history.slice(0, lastOfUser);
    }
    if (error !== 'abort') {
      userMetrics.actionTaken(Action.AiAssistanceError);
    }
    return {type: 'error', error};
  }
}

/**
 * A missing part is left out together with its label: the title 'Eating' and the action 'eat()'
 * alone give '\nTITLE: Eating\nACTION\neat()\nSTOP'.
 */
function emulatedCallText({thought, title, action}: CallDisplay): string {
  return [
    thought ? `THOUGHT: ${thought}` : '',
    title ? `\nTITLE: ${title}` : '',
    action ? `\nACTION\n${action}\nSTOP` : '',
  ].join('');
}
