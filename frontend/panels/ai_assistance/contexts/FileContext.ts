/*
 * Lets a source file be the subject of a chat, with origin, icon and title read from the file on
 * each call.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';

export class FileContext extends AgentContext<UISourceCode> {
  readonly #file: UISourceCode;

  constructor(file: UISourceCode) {
    super();
    this.#file = file;
  }

  getOrigin(): string {
    const url = this.#file.url();
    // If no origin can be extracted, the whole URL serves instead, so two such files with
    // different URLs do not share one.
    return ParsedURL.extractOrigin(url) || url;
  }

  getItem(): UISourceCode {
    return this.#file;
  }

  getIcon(): HTMLElement {
    return PanelUtils.getIconForSourceFile(this.#file);
  }

  getTitle(): string {
    return this.#file.displayName();
  }

  override async refresh(): Promise<void> {
    await this.#file.requestContentData();
  }
}
