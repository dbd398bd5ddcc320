import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {RecorderController} from './RecorderController.ts';

let instance: RecorderPanel | undefined;

export class RecorderPanel extends Panel {
  static readonly panelName = 'vavezo-recorder';
  readonly #controller = new RecorderController();

  constructor() {
    super(RecorderPanel.panelName);
    this.contentElement.append(this.#controller);
  }

  static instance({forceNew = false} = {}): RecorderPanel {
    if (!instance || forceNew) {
      instance = new RecorderPanel();
    }
    return instance;
  }

  override wasShown(): void {
    super.wasShown();
    Context.instance().setFlavor(RecorderPanel, this);
    this.#controller.focus();
  }

  override willHide(): void {
    super.willHide();
    Context.instance().setFlavor(RecorderPanel, null);
  }

  override async ownerViewDisposed(): Promise<void> {
    await this.#controller.close();
  }

  isActionPossible(actionId: string): boolean {
    return this.#controller.isActionPossible(actionId);
  }

  handleActions(actionId: string): void {
    this.#controller.handleActions(actionId);
  }
}

export class ActionDelegate implements ActionDelegateInterface {
  handleAction(_context: Context, actionId: string): boolean {
    void (async () => {
      await ViewManager.instance().showView(RecorderPanel.panelName);
      const panel = await ViewManager.instance().view(RecorderPanel.panelName).widget();
      (panel as RecorderPanel).handleActions(actionId);
    })();
    return true;
  }
}
