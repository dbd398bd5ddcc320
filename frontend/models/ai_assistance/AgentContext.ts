/** The thing that a chat is about. */
export abstract class AgentContext<T> {
  /** Of the data that the agent may send; an agent stays with the origin of its first context. */
  abstract getOrigin(): string;
  abstract getItem(): T;
  /** Stands before the title. */
  abstract getIcon(): HTMLElement;
  abstract getTitle(): string | Node;

  /** Completes when the item can be described. */
  async refresh(): Promise<void> {}

  /** Whether an agent that has talked about this origin may be told of the item. */
  isOriginAllowed(agentOrigin: string | undefined): boolean {
    return agentOrigin === undefined || agentOrigin === this.getOrigin();
  }
}
