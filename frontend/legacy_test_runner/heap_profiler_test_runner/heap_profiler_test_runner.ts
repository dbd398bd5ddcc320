/*
 * Takes a snapshot of the main target's heap, joins the chunks that arrive as events into one JSON
 * text, and counts matching nodes in it. The listener has to be in place before the snapshot
 * starts, since a missing chunk would break the JSON.
 */
import {HeapProfilerModel} from '#core/sdk/ids.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

interface Snapshot {
  snapshot: {meta: {node_fields: string[]}};
  nodes: number[];
  strings: string[];
}

export const HeapProfilerTestRunner = {
  /** How many live objects of that class the page has. */
  async countObjects(className: string): Promise<number> {
    const model = TestRunner.mainTarget.model(HeapProfilerModel)!;
    const chunks: string[] = [];
    const listener = ({data}: {data: string}) => void chunks.push(data);
    model.addEventListener('AddHeapSnapshotChunk', listener);
    await model.takeHeapSnapshot({reportProgress: false});
    model.removeEventListener('AddHeapSnapshotChunk', listener);

    const {snapshot, nodes, strings} = JSON.parse(chunks.join('')) as Snapshot;
    const fields = snapshot.meta.node_fields;
    const [type, name] = [fields.indexOf('type'), fields.indexOf('name')];
    const OBJECT = 3;
    let count = 0;
    // One node takes `fields.length` numbers in a row. With the fields type, name and id, the
    // second node starts at 3 and `nodes[4]` is the index of its name in `strings`.
    for (let node = 0; node < nodes.length; node += fields.length) {
      count += nodes[node + type] === OBJECT && strings[nodes[node + name]] === className ? 1 : 0;
    }
    return count;
  },
};
