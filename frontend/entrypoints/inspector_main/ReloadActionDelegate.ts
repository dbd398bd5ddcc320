import type {ProtocolResponseWithError} from '#core/protocol_client/protocol.ts';
import {experiments, RNExperimentName} from '#core/root/Runtime.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {reload} from '#ui/legacy/components/utils/Reload.ts';

/** Reloads the inspected page. A mobile runtime has no cache to keep. */
export class ReloadActionDelegate implements ActionDelegate {
  handleAction(_context: Context, actionId: string): boolean {
    const isHard = actionId === 'inspector-main.hard-reload';
    if (!isHard && actionId !== 'inspector-main.reload') {
      return false;
    }
    if (experiments.isEnabled(RNExperimentName.REACT_NATIVE_SPECIFIC_UI)) {
      const target = TargetManager.instance().primaryPageTarget();
      void target?.pageAgent().invoke_reload({ignoreCache: true}).then(reloadInspectorInstead);
      return Boolean(target);
    }
    ResourceTreeModel.reloadAllPages(isHard);
    return true;
  }
}

/** Apps that merely report can't be reloaded. Then the key does what it does in any page, instead of nothing. */
function reloadInspectorInstead(response: ProtocolResponseWithError): void {
  if (response.getError()?.startsWith('Method not found')) {
    reload();
  }
}
