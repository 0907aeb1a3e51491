/*
 * Draws a node graph as SVG and reports which node the user picks. layoutNodeGraph places the
 * boxes, and both the connecting lines and the boxes are drawn from those positions. The selection
 * belongs to the parent: a click, Enter or Space calls onSelect, and the selectedId that comes
 * back marks the box and scrolls it into view.
 */
import { useEffect, useRef } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { GradeNode, NodeGraph } from '../../../../../src/core/catalogue/nodeGraph';
import { classes } from '../../../../ui';
import { layoutNodeGraph, NODE } from './layoutNodeGraph';

const KINDS = { grade: t('grade'), parallel: t('parallel'), layer: t('layer') };

/** How far a line runs level before it bends. */
const BEND = 10;

/**
 * Only a grade node can read as bypassed; a mixer shows its kind even when it is off. The output
 * node gets the out mark after its words.
 */
function wordsOf({ enabled, kind, id }: GradeNode, output: string): string {
  const state = enabled ? KINDS[kind] : kind === 'grade' ? t('bypassed') : KINDS[kind];
  return id === output ? t('{kind} · out', { kind: state }) : state;
}

interface NodeGraphViewProps {
  graph: NodeGraph;
  selectedId: string;
  onSelect(id: string): void;
}

/** The nodes in columns, from the picture that comes in to the one that goes out. */
export function NodeGraphView({ graph, selectedId, onSelect }: NodeGraphViewProps) {
  const { pos, width, height } = layoutNodeGraph(graph);
  // Only the selected node's group holds this ref, so by the time the effect runs it points at the
  // newly selected box.
  const selected = useRef<SVGGElement>(null);
  useEffect(() => { selected.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' }); }, [selectedId]);
  const lines = graph.nodes.flatMap(({ id, inputs }) => {
    const { x, y } = pos.get(id)!;
    const middle = y + NODE.height / 2;
    // Inputs without a position are dropped. A line leaves the middle of the input's right edge: a
    // box at x 16, y 14 gives a start at 112, 34, and its neighbour in the next column begins at x
    // 128.
    const starts = inputs.flatMap((input) => pos.get(input) ?? []).map((from) => ({ x: from.x + NODE.width, y: from.y + NODE.height / 2 }));
    // A node with no placed input still gets one line, from near the left edge at its own height,
    // for the picture that comes in.
    return (starts.length > 0 ? starts : [{ x: BEND, y: middle }]).map((from) => (
      <path key={`${id} ${from.x} ${from.y}`} d={`M${from.x} ${from.y}C${from.x + BEND} ${from.y} ${x - BEND} ${middle} ${x} ${middle}`} />
    ));
  });
  return (
    <div className="nodes-graph">
      <svg role="group" aria-label={t('Node graph')} width={Math.max(width + 60, 240)} height={height + 10}>
        {lines}
        <text x={4} y={height / 2 + 4}>{t('in')}</text>
        {graph.nodes.map((node) => {
          const { id, name, enabled, kind } = node;
          const { x, y } = pos.get(id)!;
          return (
            <g key={id} className={classes('nodes-box', kind !== 'grade' && 'is-mixer', !enabled && 'is-off')} transform={`translate(${x} ${y})`}>
              <g
                ref={id === selectedId ? selected : undefined} role="button" tabIndex={0} aria-pressed={id === selectedId}
                aria-label={enabled ? name : t('{name}, bypassed', { name })}
                onClick={({ currentTarget }) => {
                  onSelect(id);
                  // Used with the mouse, it leaves Space to the film.
                  currentTarget.blur();
                }}
                onKeyDown={(event) => {
                  // Other keys pass through untouched. For these two the default is prevented, as
                  // Space would otherwise scroll, and unlike after a click the box keeps the
                  // focus.
                  if (event.key !== 'Enter' && event.key !== ' ') return;
                  event.preventDefault();
                  onSelect(id);
                }}
              >
                <rect width={NODE.width} height={NODE.height} rx={6} />
                <text x={10} y={17}>{name}</text>
              </g>
              <text x={10} y={31}>{wordsOf(node, graph.output)}</text>
            </g>
          );
        })}
      </svg>
    </div>
  );
}
