import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';

let instance: CheckFormsIssuesTrigger | null = null;

/** Makes the browser check the page's forms, now and after each load. */
export class CheckFormsIssuesTrigger {
  constructor() {
    const targetManager = TargetManager.instance();
    targetManager.addModelListener(
      ResourceTreeModel,
      'Load',
      ({data}) => void check(data.resourceTreeModel.target()),
      this,
      {scoped: true},
    );
    for (const model of targetManager.models(ResourceTreeModel)) {
      if (model.target().outermostTarget() === model.target()) {
        void check(model.target());
      }
    }
  }

  static instance({forceNew = false} = {}): CheckFormsIssuesTrigger {
    if (!instance || forceNew) {
      instance = new CheckFormsIssuesTrigger();
    }
    return instance;
  }
}

/**
 * Some backends report issues as events, others in the reply. An issue that is reported both ways is kept only once.
 */
async function check(target: Target): Promise<void> {
  const {formIssues = []} = await target.auditsAgent().invoke_checkFormsIssues();
  for (const genericIssueDetails of formIssues) {
    target.model(IssuesModel)?.issueAdded({issue: {code: 'GenericIssue', details: {genericIssueDetails}}});
  }
}
