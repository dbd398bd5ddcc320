/** The thing that a chat is about. */
export abstract class AgentContext<T> {
  /** The origin of the data about the item. An agent only accepts the origin of its first context. */
  abstract getOrigin(): string;
  abstract getItem(): T;
  /** Stands before the title. */
  abstract getIcon(): HTMLElement;
  abstract getTitle(): string | Node;

  /** Loads what is needed to describe the item. */
  async refresh(): Promise<void> {}

  /** Whether an agent with this origin may get data about the item. */
  isOriginAllowed(agentOrigin: string | undefined): boolean {
    return agentOrigin === undefined || agentOrigin === this.getOrigin();
  }
}
