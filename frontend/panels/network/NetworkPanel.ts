import {moduleSetting, Settings} from '#core/common/Settings.ts';
import {FilterBar} from '#ui/legacy/FilterBar.ts';
import {Panel} from '#ui/legacy/Panel.ts';
import {NetworkLogView} from './NetworkLogView.ts';

let instance: NetworkPanel | undefined;

/** STOPGAP: shows the log alone until the whole panel is here. */
export class NetworkPanel extends Panel {
  readonly networkLogView: NetworkLogView;

  constructor() {
    super('network');
    const filterBar = new FilterBar('network-panel', true);
    filterBar.show(this.element);
    const largeRows = Settings.instance().createSetting('network-log-large-rows', false);
    this.networkLogView = new NetworkLogView(filterBar, document.createElement('div'), largeRows);
    this.networkLogView.setRecording(moduleSetting<boolean>('network-log.record-log').get());
    this.networkLogView.switchViewMode(true);
    this.networkLogView.show(this.element);
  }

  static instance(): NetworkPanel {
    instance ??= new NetworkPanel();
    return instance;
  }
}
