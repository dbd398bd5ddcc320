import {SecurityModel} from '#panels/security/SecurityModel.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

export const SecurityTestRunner = {
  /** The page's security state as the browser shows it, such as "secure" or "insecure". */
  async state(): Promise<string> {
    SecurityModel.ensureRegistered();
    const model = TestRunner.mainTarget.model(SecurityModel)!;
    const changed = TestRunner.waitForEvent('VisibleSecurityStateChanged', model);
    // The browser reports the state again whenever the domain is enabled.
    await TestRunner.mainTarget.securityAgent().invoke_disable();
    await TestRunner.mainTarget.securityAgent().invoke_enable();
    return (await changed).securityState;
  },
};
