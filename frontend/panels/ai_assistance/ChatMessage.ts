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
  /** As much as has arrived, in markdown. */
  answer?: string;
  error?: AgentErrorKind;
  /** Of a complete answer, which can be rated by it. */
  rpcId?: number;
}

export type ChatMessage = UserChatMessage | ModelChatMessage;

/** Makes messages of what an agent tells of one run, or of the runs of a stored chat. */
export class MessageBuilder {
  readonly #messages: ChatMessage[];
  readonly #update: () => void;
  #answer: ModelChatMessage = {entity: 'model', steps: []};
  #step: ChatStep = {isLoading: true};

  /** Messages are added to the list and change in place. `update` is called for changes that come between items. */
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

  /** No item follows. What still waits, as in a chat that was stored in the middle of an answer, waits in vain. */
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
