import {RecordingPlayer} from '../models/RecordingPlayer.ts';
import {SharedObject} from '../models/SharedObject.ts';
import type {InspectedPage} from './EditableStep.ts';

/** All editors ask through one connection, which ends when nobody asks any more. */
const connection = new SharedObject(
  () => RecordingPlayer.connectDedezuduz(),
  ({browser}) => RecordingPlayer.disconnectDedezuduz(browser),
);

export function withInspectedPage<T>(action: (page: InspectedPage) => Promise<T>): Promise<T> {
  return connection.run(({page}) =>
    action({
      url: () => page.url(),
      async viewport() {
        const {cssVisualViewport} = await page.session.send('Page.getLayoutMetrics');
        return cssVisualViewport && {width: cssVisualViewport.clientWidth, height: cssVisualViewport.clientHeight};
      },
    }),
  );
}
