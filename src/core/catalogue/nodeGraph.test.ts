/*
 * Checks how the node graph of a colour grade is edited, read back from stored JSON, put in
 * drawing order and evaluated. Edits are compared as one line of text, so node order, inputs and
 * output are checked together. Damaged graphs are built from a valid node with one field or the
 * wiring spoiled, and the grading test runs a single node on one reddish pixel.
 */
import { expect, test } from 'vitest';
import { evaluate } from './gradeColor';
import { nodeDefaults } from './gradeParams';
import type { NodeGraph } from './nodeGraph';
import { addParallel, addSerial, defaultGraph, gradeNodeOrder, graphOf, removeNode } from './nodeGraph';

/** "n2(n1)": the node and its inputs; the output last, behind an arrow. */
const drawn = ({ nodes, output }: NodeGraph) =>
  `${nodes.map(({ id, inputs }) => `${id}(${inputs.join(' ')})`).join(' ')} > ${output}`;

test('nodes are added after and beside the output', () => {
  expect(drawn(addSerial(defaultGraph()).graph)).toBe('n1() n2(n1) > n2');
  const parallel = addParallel(defaultGraph()).graph;
  expect(drawn(parallel)).toBe('n1() n2() m3(n1 n2) > m3');
  expect(drawn(addParallel(parallel).graph)).toBe('n1() n2() n4() m3(n1 n2 n4) > m3');
  // A mixer of another kind isn't joined but wrapped: the new n4 gets the same inputs as m3, and
  // m5 mixes the two.
  expect(drawn(addParallel(parallel, 'layer').graph)).toBe('n1() n2() m3(n1 n2) n4(n1 n2) m5(m3 n4) > m5');
});

test('removing a branch removes its idle mixer, and the last grade node stays', () => {
  const parallel = addParallel(defaultGraph()).graph;
  // Without n1 the mixer has one input left, so it goes too and n2 becomes the output.
  expect(drawn(removeNode(parallel, 'n1'))).toBe('n2() > n2');
  expect(drawn(removeNode(addSerial(defaultGraph()).graph, 'n1'))).toBe('n2() > n2');
  expect(removeNode(defaultGraph(), 'n1')).toEqual(defaultGraph());
  expect(removeNode(parallel, 'n9')).toBe(parallel);
});

test('ids stay unique, whatever is added and removed', () => {
  let graph = addParallel(defaultGraph(), 'layer').graph;
  graph = addParallel(addParallel(graph).graph).graph;
  // The removals leave n1, n6 and m5, so the freed n4 is given out again; the new mixer then skips
  // 5 and 6, taken by m5 and n6, and becomes m7.
  graph = addParallel(removeNode(removeNode(graph, 'n2'), 'n4'), 'layer').graph;
  expect(new Set(graph.nodes.map(({ id }) => id)).size).toBe(graph.nodes.length);
  expect(graphOf({ params: { graph: JSON.stringify(graph) } })).toEqual(graph);
});

const node = (fields: object) => ({ id: 'n1', kind: 'grade', name: 'One', enabled: true, inputs: [], ...fields });

test.each([
  ['not JSON', '{'],
  ['no nodes', { nodes: [], output: 'n1' }],
  ['an id that is shader text', { nodes: [node({ id: 'n1;}' })], output: 'n1;}' }],
  ['an unknown kind', { nodes: [node({ kind: 'blur' })], output: 'n1' }],
  ['a missing input', { nodes: [node({ inputs: ['n2'] })], output: 'n1' }],
  ['a missing output', { nodes: [node({})], output: 'n2' }],
  ['one id twice', { nodes: [node({}), node({})], output: 'n1' }],
  ['a cycle', { nodes: [node({ inputs: ['n2'] }), node({ id: 'n2', inputs: ['n1'] })], output: 'n1' }],
])('a stored graph with %s reads as the default graph', (_, graph) => {
  // Text goes in as it is: stringified, the lone brace would be valid JSON and never reach the
  // parse error.
  const text = typeof graph === 'string' ? graph : JSON.stringify(graph);
  expect(graphOf({ params: { graph: text } })).toEqual(defaultGraph());
});

test('only what the output depends on is drawn, inputs first', () => {
  const graph = { ...addSerial(addSerial(defaultGraph()).graph).graph, output: 'n2' };
  expect(gradeNodeOrder({ ...graph, nodes: graph.nodes.toReversed() }).map(({ id }) => id)).toEqual(['n1', 'n2']);
});

test('a grade limits itself to its colours and its window', () => {
  const brighter = { ...nodeDefaults('n1'), n1_exposure: 1 };
  const grade = (params: Record<string, number>, uv: [number, number] = [0.5, 0.5]) =>
    evaluate({ params: { ...brighter, ...params } }, [0.4, 0.2, 0.2], uv).map((value) => Number(value.toFixed(3)));
  expect(grade({})).toEqual([0.8, 0.4, 0.4]);
  // The pixel is red, hue 0, and lies outside a width of 60 at hue 180, so the exposure leaves it
  // alone.
  expect(grade({ n1_qOn: 1, n1_qHue: 180, n1_qWidth: 60 })).toEqual([0.4, 0.2, 0.2]);
  expect(grade({ n1_wShape: 1 })).toEqual([0.8, 0.4, 0.4]);
  expect(grade({ n1_wShape: 1 }, [0.95, 0.95])).toEqual([0.4, 0.2, 0.2]);
  expect(grade({ n1_wShape: 2 }, [0.5, 0.1])).toEqual([0.8, 0.4, 0.4]);
});
