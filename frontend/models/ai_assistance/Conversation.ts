import type {AgentResponse, ConversationType, ImageInput} from './AgentResponse.ts';
import {AiHistoryStorage, NOT_FOUND_IMAGE_DATA, type SerializedConversation} from './AiHistoryStorage.ts';

const MAX_TITLE_LENGTH = 80;

/** One chat: what its agent told, stored as it grows. */
export class Conversation {
  readonly id: string;
  readonly type: ConversationType;
  readonly history: AgentResponse[];
  #isReadOnly: boolean;

  /** A stored chat gets its pictures back from the history storage, which has to be loaded. */
  constructor(
    type: ConversationType,
    history: AgentResponse[] = [],
    id: string = crypto.randomUUID(),
    isReadOnly = true,
  ) {
    this.type = type;
    this.id = id;
    this.#isReadOnly = isReadOnly;
    this.history = withImages(history);
    AiHistoryStorage.instance().keepTrackOf(id);
  }

  get isReadOnly(): boolean {
    return this.#isReadOnly;
  }

  get isEmpty(): boolean {
    return !this.history.length;
  }

  /** The first question. */
  get title(): string | undefined {
    const query = this.history.find(item => item.type === 'user-query')?.query;
    return query && query.length > MAX_TITLE_LENGTH ? `${query.slice(0, MAX_TITLE_LENGTH)}…` : query;
  }

  archiveConversation(): void {
    this.#isReadOnly = true;
  }

  /** Items keep the order of the calls, also when nobody waits for them to be stored. */
  async addHistoryItem(item: AgentResponse): Promise<void> {
    const storage = AiHistoryStorage.instance();
    if (this.isEmpty && !this.#isReadOnly) {
      storage.begin(this.id);
    }
    this.history.push(item);
    await storage.upsertHistoryEntry(this.serialize());
    // After the entry: so a chat that is deleted meanwhile takes its picture along.
    if (item.type === 'user-query' && item.imageId && item.imageInput && storage.isKept(this.id)) {
      await storage.upsertImage({id: item.imageId, ...item.imageInput.inlineData});
    }
  }

  serialize(): SerializedConversation {
    const history = this.history.map((item): AgentResponse => {
      if (item.type === 'user-query') {
        const {imageInput, ...query} = item;
        return query;
      }
      if (item.type === 'side-effect') {
        const {confirm, ...sideEffect} = item;
        return sideEffect;
      }
      return item;
    });
    return {id: this.id, history, type: this.type};
  }
}

function withImages(history: AgentResponse[]): AgentResponse[] {
  const images = AiHistoryStorage.instance().getImageHistory();
  if (!images.length) {
    return history;
  }
  return history.map(item => {
    if (item.type !== 'user-query' || !item.imageId) {
      return item;
    }
    const image = images.find(({id}) => id === item.imageId);
    const inlineData: ImageInput['inlineData'] = image
      ? {data: image.data, mimeType: image.mimeType}
      : {data: NOT_FOUND_IMAGE_DATA, mimeType: 'image/jpeg'};
    return {...item, imageInput: {inlineData}};
  });
}
