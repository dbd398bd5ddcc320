import type {AgentErrorKind, AgentResponse, ContextDetail, ImageInput} from '#models/ai_assistance/AgentResponse.ts';

export interface UserChatMessage {
  entity: 'user';
  /** As typed. */
  text: string;
  imageInput?: ImageInput;
}

/** A part of the work on an answer. */
export interface ChatStep {
  /** It waits for the service. */
  isLoading: boolean;
  title?: string;
  /** What the agent thinks, in markdown. */
  thought?: string;
  contextDetails?: ContextDetail[];
  /** What the agent runs or wants to run. */
  code?: string;
  output?: string;
  canceled?: boolean;
  /** Set while the agent waits for the developer to allow code that changes the page. */
  sideEffect?: {onAnswer(isAllowed: boolean): void};
}

export interface ModelChatMessage {
  entity: 'model';
  steps: ChatStep[];
  suggestions?: string[];
  /** The text received so far, in markdown. */
  answer?: string;
  error?: AgentErrorKind;
  /** The service's id of a complete answer, needed to rate it. */
  rpcId?: number;
}

export type ChatMessage = UserChatMessage | ModelChatMessage;

/** Builds messages from an agent's responses, live or from a stored chat. */
export class MessageBuilder {
  readonly #messages: ChatMessage[];
  readonly #update: () => void;
  #answer: ModelChatMessage = {entity: 'model', steps: []};
  #step: ChatStep = {isLoading: true};

  /** Adds messages to the list and changes them in place. Calls `update` for changes between two responses. */
  constructor(messages: ChatMessage[], update: () => void) {
    this.#messages = messages;
    this.#update = update;
  }

  add(item: AgentResponse): void {
    const answer = this.#answer;
    const step = this.#step;
    step.sideEffect = undefined;
    switch (item.type) {
      case 'user-query':
        this.#answer = {entity: 'model', steps: []};
        this.#step = {isLoading: true};
        this.#messages.push({entity: 'user', text: item.query, imageInput: item.imageInput}, this.#answer);
        break;
      case 'querying':
        this.#step = {isLoading: true};
        if (!answer.steps.length) {
          answer.steps.push(this.#step);
        }
        break;
      case 'context':
        this.#show(step, {title: item.title, contextDetails: item.details, isLoading: false});
        break;
      case 'title':
        this.#show(step, {title: item.title});
        break;
      case 'thought':
        this.#show(step, {thought: item.thought, isLoading: false});
        break;
      case 'suggestions':
        answer.suggestions = item.suggestions;
        break;
      case 'side-effect':
        this.#show(step, {isLoading: false, code: step.code ?? item.code});
        this.#askForApproval(step, item.confirm);
        break;
      case 'action':
        this.#show(step, {
          isLoading: false,
          code: step.code ?? item.code,
          output: step.output ?? item.output,
          canceled: item.canceled,
        });
        break;
      case 'answer':
        answer.suggestions ??= item.suggestions;
        answer.answer = item.text;
        answer.rpcId = item.rpcId;
        if (answer.steps.length === 1 && answer.steps[0].isLoading) {
          answer.steps.pop();
        }
        step.isLoading = false;
        break;
      case 'error':
        answer.error = item.error;
        answer.rpcId = undefined;
        if (item.error === 'block') {
          answer.answer = undefined;
        }
        this.#interrupt(item.error === 'abort');
    }
  }

  /** No response follows. Steps that are still waiting, as in a chat stored in mid-answer, are marked as canceled. */
  finish(): void {
    const last = this.#answer.steps.at(-1);
    if (last?.isLoading) {
      last.isLoading = false;
      last.canceled = this.#answer.answer === undefined;
    }
  }

  #interrupt(isAborted: boolean): void {
    const {steps} = this.#answer;
    const last = steps.at(-1);
    if (last && isAborted) {
      last.isLoading = false;
      last.canceled = true;
    } else if (last?.isLoading) {
      steps.pop();
    }
  }

  #show(step: ChatStep, change: Partial<ChatStep>): void {
    Object.assign(step, change);
    const {steps} = this.#answer;
    if (steps.at(-1) !== step) {
      steps.push(step);
    }
  }

  #askForApproval(step: ChatStep, confirm?: (isAllowed: boolean) => void): void {
    if (!confirm) {
      // The page was closed before there was an answer.
      step.canceled = true;
      return;
    }
    step.sideEffect = {
      onAnswer: isAllowed => {
        confirm(isAllowed);
        step.sideEffect = undefined;
        this.#update();
      },
    };
  }
}
