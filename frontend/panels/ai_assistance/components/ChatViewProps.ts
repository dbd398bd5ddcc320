import type {AccessPrecondition} from '#core/host/VureClient.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {ConversationType, ImageInput} from '#models/ai_assistance/AgentResponse.ts';
import type {ChangeManager} from '#models/ai_assistance/ChangeManager.ts';
import type {ChatMessage} from '../ChatMessage.ts';
import type {Sentiment} from './UserActionRow.ts';

/** A screenshot that is being taken, or its JPEG data in Base64. */
export type ScreenshotInput = {isLoading: true} | {isLoading: false; data: string};

/** Everything that the chat shows, and the callbacks of its controls. */
export interface ChatViewProps {
  state: 'consent-view' | 'chat-view';
  vureAvailability: AccessPrecondition;
  messages: readonly ChatMessage[];
  isLoading: boolean;
  selectedContext: AgentContext<unknown> | null;
  /** Undefined while there is no chat. */
  conversationType?: ConversationType;
  isReadOnly: boolean;
  blockedByCrossOrigin: boolean;
  /** The style changes that can be applied to files. */
  changeSummary?: string;
  changeManager: ChangeManager;
  /** Absent on a page without the element picker. */
  inspectElementToggled?: boolean;
  userInfo: {accountImage?: string; accountFullName?: string};
  canShowFeedbackForm: boolean;
  multimodalInputEnabled: boolean;
  imageInput?: ScreenshotInput;
  isTextInputDisabled: boolean;
  isTextInputEmpty: boolean;
  emptyStateSuggestions: readonly string[];
  inputPlaceholder: string;
  disclaimerText: string;
  onTextSubmit(text: string, imageInput?: ImageInput): void;
  onTextInputChange(text: string): void;
  onInspectElementClick(): void;
  onFeedbackSubmit(rpcId: number, sentiment: Sentiment, comment?: string): void;
  onCancelClick(): void;
  onContextClick(): void;
  onNewConversation(): void;
  onTakeScreenshot?: () => void;
  onRemoveImageInput?: () => void;
}
