// The thread of `LongMessages`.
import {parentPort} from 'node:worker_threads';
import {parseJSON} from './parseJSON.ts';
import {argumentsOf, describeArgument, propertiesOf, type RemoteObject} from './remoteObjects.ts';
import {type Fields, fieldsOf, jsonText} from './values.ts';

/** `summary` gives a `Summary`, `properties` a list of the properties of a value inside an argument. */
export type Task = {kind: 'summary'} | {kind: 'properties'; index: number; path: readonly number[]; objectId: string};

/** A message without its arguments, and these as inspectors get them. The ids of objects are empty. */
export interface Summary {
  message: Fields;
  args: RemoteObject[];
}

function summaryOf(message: Fields): string {
  const args = argumentsOf(message).map((_, index) => describeArgument(message, index, () => ''));
  const rest = {...message, payload: {...fieldsOf(message['payload']), arguments: args.map(() => 0)}};
  return `{"message":${jsonText(rest)},"args":${JSON.stringify(args)}}`;
}

parentPort!.on('message', ({json, task}: {json: Uint8Array; task: Task}) => {
  try {
    const message = fieldsOf(parseJSON(Buffer.from(json.buffer)));
    const answer =
      task.kind === 'summary'
        ? summaryOf(message)
        : JSON.stringify(propertiesOf(argumentsOf(message)[task.index], task.path, task.objectId));
    const bytes = new TextEncoder().encode(answer);
    parentPort!.postMessage(bytes, [bytes.buffer]);
  } catch (error) {
    parentPort!.postMessage(String(error));
  }
});
