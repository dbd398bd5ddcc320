import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

export const NetworkTestRunner = {
  /** The next request that finishes and whose URL ends so. */
  waitForRequest: (urlSuffix: string): Promise<NetworkRequest> =>
    TestRunner.waitForEvent('RequestFinished', TestRunner.networkManager!, request =>
      request.url().endsWith(urlSuffix),
    ),

  /** The requests of the page so far, as "method URL status". */
  requests: (): string[] =>
    NetworkLog.instance()
      .requests()
      .map(request => `${request.requestMethod} ${request.url()} ${request.statusCode}`),
};
