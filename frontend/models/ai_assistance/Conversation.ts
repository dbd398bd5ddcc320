import {randomId} from '#core/platform/randomId.ts';
import type {AgentResponse, ConversationType, ImageInput} from './AgentResponse.ts';
import {AiHistoryStorage, NOT_FOUND_IMAGE_DATA, type SerializedConversation} from './AiHistoryStorage.ts';

const MAX_TITLE_LENGTH = 80;

/** One chat. It stores the responses of its agent as they arrive. */
export class Conversation {
  readonly id: string;
  readonly type: ConversationType;
  readonly history: AgentResponse[];
  #isReadOnly: boolean;

  /** Restores the pictures of a stored chat from the history storage, which must have loaded. */
  constructor(type: ConversationType, history: AgentResponse[] = [], id: string = randomId(), isReadOnly = true) {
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

  /** Items are stored in the order of the calls, even if callers don't await them. */
  async addHistoryItem(item: AgentResponse): Promise<void> {
    const storage = AiHistoryStorage.instance();
    if (this.isEmpty && !this.#isReadOnly) {
      storage.begin(this.id);
    }
    this.history.push(item);
    await storage.upsertHistoryEntry(this.serialize());
    // Store the picture after the entry, so that deleting the chat meanwhile also deletes the picture.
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
