import { t } from '../../../packages/app-core/i18n/translator';
import type { EffectInstance } from '../model/effects';
import { evalParam } from '../model/keyframes';
import { isRecord } from '../project/shape';

/** Grade nodes correct colours; the other two mix branches: adding their corrections up, or laying one over another. */
export type NodeKind = 'grade' | 'parallel' | 'layer';

export interface GradeNode {
  /** A letter and digits, since it becomes part of names in the shader. */
  id: string;
  kind: NodeKind;
  name: string;
  /** False: the colour passes through unchanged. */
  enabled: boolean;
  /** Ids of nodes; empty: the clip's own colour. A grade node grades its first. */
  inputs: string[];
}

/** Stored as JSON text in the `graph` parameter of a colour node effect. Inputs never form a cycle. */
export interface NodeGraph {
  nodes: GradeNode[];
  /** The node whose colour is the result. */
  output: string;
}

const gradeNode = (id: string, inputs: string[]): GradeNode =>
  ({ id, kind: 'grade', name: t('Node {id}', { id: id.slice(1) }), enabled: true, inputs });

export const defaultGraph = (): NodeGraph => ({ nodes: [gradeNode('n1', [])], output: 'n1' });

/** The graph of an instance. One that can't be drawn, from a damaged or foreign file, reads as the default graph. */
export function graphOf(instance: Pick<EffectInstance, 'params'>): NodeGraph {
  try {
    return readGraph(JSON.parse(String(evalParam(instance.params.graph)))) ?? defaultGraph();
  } catch {
    return defaultGraph();
  }
}

const KINDS: readonly unknown[] = ['grade', 'parallel', 'layer'] satisfies NodeKind[];

function readNode(value: unknown): GradeNode | undefined {
  if (!isRecord(value)) return undefined;
  const { id, kind, name, enabled, inputs } = value;
  if (typeof id !== 'string' || !/^[a-z]\d{1,9}$/i.test(id)) return undefined;
  if (!KINDS.includes(kind) || !Array.isArray(inputs)) return undefined;
  return { id, kind: kind as NodeKind, name: typeof name === 'string' ? name : id, enabled: enabled !== false, inputs };
}

function readGraph(value: unknown): NodeGraph | undefined {
  if (!isRecord(value) || !Array.isArray(value.nodes)) return undefined;
  const nodes = value.nodes.map(readNode).filter((node) => node !== undefined);
  const ids = new Set(nodes.map((node) => node.id));
  const complete = nodes.length === value.nodes.length && ids.size === nodes.length
    && nodes.some((node) => node.kind === 'grade')
    && nodes.every((node) => node.inputs.every((input) => ids.has(input)));
  const { output } = value;
  if (!complete || typeof output !== 'string' || !ids.has(output) || hasCycle(nodes)) return undefined;
  return { nodes, output };
}

/** Takes away, again and again, the nodes whose inputs are gone. What a cycle feeds stays. */
function hasCycle(nodes: readonly GradeNode[]): boolean {
  const gone = new Set<string>();
  for (let left = nodes; left.length > 0;) {
    const waiting = left.filter((node) => !node.inputs.every((input) => gone.has(input)));
    if (waiting.length === left.length) return true;
    for (const node of left) if (!waiting.includes(node)) gone.add(node.id);
    left = waiting;
  }
  return false;
}

/** The next id for a grade node. Its number is free for a mixer too. */
export function nextNodeId({ nodes }: NodeGraph): string {
  const taken = new Set(nodes.map((node) => node.id.slice(1)));
  let number = nodes.length + 1;
  while (taken.has(String(number))) number += 1;
  return `n${number}`;
}

/**
 * An edited graph and the id of its new grade node. Whoever stores it also stores the new node's default parameters,
 * in place of what a deleted node of the same id may have left.
 */
export interface NodeAdded {
  graph: NodeGraph;
  id: string;
}

/** Adds a grade node after the output. */
export function addSerial(graph: NodeGraph): NodeAdded {
  const id = nextNodeId(graph);
  return { id, graph: { nodes: [...graph.nodes, gradeNode(id, [graph.output])], output: id } };
}

/** Adds a grade node beside the output, under a mixer of this kind. */
export function addParallel(graph: NodeGraph, kind: 'parallel' | 'layer' = 'parallel'): NodeAdded {
  const id = nextNodeId(graph);
  const find = (wanted?: string) => graph.nodes.find((node) => node.id === wanted);
  const output = find(graph.output);
  if (output?.kind === kind) {
    const beside = gradeNode(id, [...find(output.inputs[0])?.inputs ?? []]);
    const joined = { ...output, inputs: [...output.inputs, id] };
    const nodes = graph.nodes.flatMap((node) => (node === output ? [beside, joined] : [node]));
    return { id, graph: { ...graph, nodes } };
  }
  const nodes = [...graph.nodes, gradeNode(id, [...output?.inputs ?? []])];
  const mixer: GradeNode = {
    id: `m${nextNodeId({ ...graph, nodes }).slice(1)}`,
    kind,
    name: kind === 'parallel' ? t('Parallel') : t('Layer'),
    enabled: true,
    inputs: [graph.output, id],
  };
  return { id, graph: { nodes: [...nodes, mixer], output: mixer.id } };
}

/** Takes a node out; what it fed is fed by its first input. The last grade node stays. */
export function removeNode(graph: NodeGraph, id: string): NodeGraph {
  const removed = graph.nodes.find((node) => node.id === id);
  const grades = graph.nodes.filter((node) => node.kind === 'grade');
  if (!removed || (removed.kind === 'grade' && grades.length === 1)) return graph;

  let rest = take(graph, removed, (node) => node.kind === 'grade');
  for (;;) {
    const idle = rest.nodes.find((node) => node.kind !== 'grade' && node.inputs.length < 2);
    if (!idle) return rest;
    rest = take(rest, idle, () => true);
  }
}

/** Without the node. Its first input takes its place in the nodes that inherit it and is dropped from the others. */
function take(graph: NodeGraph, removed: GradeNode, inherits: (node: GradeNode) => boolean): NodeGraph {
  const [heir] = removed.inputs;
  const nodes = graph.nodes.filter((node) => node !== removed).map((node) => ({
    ...node,
    inputs: node.inputs.flatMap((input) => {
      if (input !== removed.id) return [input];
      return heir !== undefined && inherits(node) ? [heir] : [];
    }),
  }));
  const output = graph.output === removed.id ? heir ?? nodes.at(-1)?.id ?? graph.output : graph.output;
  return { nodes, output };
}

const DEEPEST = 64;

/** The nodes that the output depends on, each after its inputs. */
export function gradeNodeOrder(graph: NodeGraph): GradeNode[] {
  const byId = new Map(graph.nodes.map((node) => [node.id, node]));
  const order = new Set<GradeNode>();
  const visit = (id: string, level: number) => {
    const node = byId.get(id);
    if (!node || order.has(node) || level > DEEPEST) return;
    for (const input of node.inputs) visit(input, level + 1);
    order.add(node);
  };
  visit(graph.output, 0);
  return [...order];
}
