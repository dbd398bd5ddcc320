/*
 * Checks where a node's ports lie as the node grows, and how a graph tells edges apart and removes
 * them. It needs a browser because creating a node measures its label on a canvas.
 */
import {expect, test, vi} from 'vitest';
import {GraphView} from './GraphView.ts';

test('a node grows with its params, and its ports stay in their places', () => {
  const graph = new GraphView('c');
  graph.addNode('osc', 'OscillatorNode', 0, 1);
  const node = graph.getNodeById('osc')!;
  const places = () => [node.size.height, ...[...node.ports.values()].map(({type, y}) => `${type} ${y}`)];
  // The input section takes 24 + 5 = 29 even without inputs, and the padding adds 6. The output
  // sits at half of 35.
  expect([node.label, ...places()]).toEqual(['Oscillator 1', 35, 'Out 17.5']);
  graph.addParam('p1', 'frequency', 'osc');
  graph.addParam('p2', 'detune', 'osc');
  // Two params make 29 + 2 * 14 + 8 = 65, which moves the output to 32.5. The output is still
  // listed first, since overwriting a map entry keeps its place.
  expect(places()).toEqual([65, 'Out 32.5', 'Param 38', 'Param 52']);
  graph.addNode('listener', 'Listener', 0, 0);
  // The number counts all nodes of the graph, not those of one type.
  expect(graph.getNodeById('listener')?.label).toBe('Listener 2');
  graph.addNode('splitter', 'ChannelSplitter', 1, 3);
  const outputs = graph.getNodeById('splitter')!.getPortsByType('Out');
  // Three outputs need 72, more than the 35 of the left side, and are spread by 24 around the
  // middle at 36.
  expect(outputs.map(({y}) => y)).toEqual([12, 36, 60]);
});

test('a connection is listed once, and is removed together with either of its nodes', () => {
  const graph = new GraphView('c');
  for (const id of ['a', 'b', 'c']) {
    graph.addNode(id, 'GainNode', 1, 1);
  }
  graph.addParam('gain', 'gain', 'c');
  const redraw = vi.fn();
  graph.addEventListener('ShouldRedraw', redraw);
  const connect = (sourceId: string, destinationId: string) => graph.addNodeToNodeConnection({sourceId, destinationId});
  connect('a', 'b');
  connect('a', 'b');
  // The repeated connection returns early, before a redraw is announced.
  expect(redraw).toHaveBeenCalledOnce();
  connect('b', 'c');
  graph.addNodeToParamConnection({sourceId: 'a', destinationId: 'c', destinationParamId: 'gain'});
  expect([...graph.getEdges().keys()]).toEqual([
    'a-output-0->b-input-0',
    'b-output-0->c-input-0',
    'a-output-0->c-param-gain',
  ]);
  // An empty destination removes whatever leaves node a, the edge to the param included.
  graph.removeNodeToNodeConnection({sourceId: 'a', destinationId: ''});
  expect([...graph.getEdges().keys()]).toEqual(['b-output-0->c-input-0']);
  // The last edge enters c, so it is found through the inbound index.
  graph.removeNode('c');
  expect(graph.getEdges().size).toBe(0);
});
