/*
 * Lets the user grade the focused clip through a graph of nodes. Without a suitable clip it shows
 * a hint, without a node grade a button that adds one, and otherwise the toolbar, the graph and
 * the selected node's controls. The graph is read from the grade on each render and not kept in
 * state: a change builds a new graph and stores it through mutate, while the component itself
 * remembers only the selected id.
 */
import { useState } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { GradeNode, NodeAdded, NodeGraph } from '../../../../../src/core/catalogue/nodeGraph';
import { addParallel, addSerial, graphOf, removeNode } from '../../../../../src/core/catalogue/nodeGraph';
import type { Clip } from '../../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../../src/core/model/effects';
import { Button, Checkbox, EmptyState, Toolbar } from '../../../../ui';
import { Lockable, OtherHalf, useLocked } from '../../../controls';
import { focusedClip } from '../../../core/commands/subjects';
import { useDelete } from '../../../core/keys/useDelete';
import type { PanelViews } from '../../../core/registry/panels';
import { mutate } from '../../../core/store/edits';
import { useApp } from '../../../core/store/useApp';
import '../color.css';
import { NodeControls } from './NodeControls';
import { findNodeGrade, nodeGradeEdit, nodeGraphEdit } from './nodeEdits';
import { NodeGraphView } from './NodeGraphView';

const MIXER_WORDS = {
  parallel: t('Parallel: the corrections of its inputs are added to the same picture.'),
  layer: t('Layer: each later input goes over the earlier ones, inside its key.'),
};

const isGrade = ({ kind }: GradeNode) => kind === 'grade';

/**
 * Copies the graph and the one node that changes, so the graph being drawn stays as it is until
 * the edit is stored.
 */
const switched = (graph: NodeGraph, id: string): NodeGraph =>
  ({ ...graph, nodes: graph.nodes.map((node) => (node.id === id ? { ...node, enabled: !node.enabled } : node)) });

function Nodes({ clip, grade }: { clip: Clip; grade: EffectInstance }) {
  const [selectedId, select] = useState('n1');
  const graph = graphOf(grade);
  // The remembered id can outlast its node, and then the first grade node stands in. That there is
  // one depends on the last grade node never being deleted, which isLastGrade guards below.
  const selected = graph.nodes.find(({ id }) => id === selectedId) ?? graph.nodes.find(isGrade)!;
  const write = (label: string, next: NodeGraph) => mutate(label, nodeGraphEdit(clip.id, next));
  // The new node is selected only if the edit went through; otherwise its id would name a node
  // that was not stored.
  const add = (label: string, added: NodeAdded) => { if (write(label, added.graph)) select(added.id); };
  const isLocked = useLocked(clip.id);
  // Mixers don't count: with one grade node and one layer mixer, the mixer can be deleted but the
  // grade node can't.
  const isLastGrade = isGrade(selected) && graph.nodes.filter(isGrade).length === 1;
  // Selection goes back to n1 afterwards. If n1 was the node removed, the fallback above picks the
  // first grade node left.
  const remove = () => {
    write(t('Delete Node'), removeNode(graph, selected.id));
    select('n1');
  };
  // The key doesn't go through the toolbar button, so the conditions that disable the button are
  // tested again here.
  useDelete(['color-nodes'], () => { if (!isLastGrade && !isLocked) remove(); });
  // Builds the same action twice, as a button and as a menu entry, with one disabled flag for
  // both. The flag defaults to the lock, so a tool that passes its own has to include the lock, as
  // Delete Node does.
  const tool = (label: string, tip: string | undefined, run: () => void, disabled = isLocked) => ({
    key: label, control: <Button variant="ghost" size="sm" tip={tip} disabled={disabled} onClick={run}>{label}</Button>, menu: [{ label, tip, disabled, run }],
  });
  return (
    <div className="grade">
      <Toolbar
        className="grade-tools" label={t('Color Nodes')} items={[
          tool(t('Add Serial'), t('A node after the output'), () => add(t('Add Serial Node'), addSerial(graph))),
          tool(t('Add Parallel'), t('A node beside the output; their corrections add up'), () => add(t('Add Parallel Node'), addParallel(graph, 'parallel'))),
          tool(t('Add Layer'), t('A node over the output, inside its key'), () => add(t('Add Layer Node'), addParallel(graph, 'layer'))),
          tool(t('Delete Node'), undefined, remove, isLocked || isLastGrade),
        ]}
      />
      <NodeGraphView graph={graph} selectedId={selected.id} onSelect={select} />
      <Lockable id={clip.id} className="grade-list">
        {selected.kind === 'grade' ? (
          <>
            <header className="nodes-head">
              <strong className="mv-cut" dir="auto">{selected.name}</strong>
              <Checkbox label={t('On')} checked={selected.enabled} onChange={() => write(selected.enabled ? t('Bypass Node') : t('Enable Node'), switched(graph, selected.id))} />
            </header>
            <NodeControls key={selected.id} clip={clip} grade={grade} node={selected} />
          </>
        ) : <p className="nodes-words">{MIXER_WORDS[selected.kind]}</p>}
      </Lockable>
    </div>
  );
}

/** Grades the focused clip by a graph of corrections. */
function ColorNodesPanel() {
  const clip = useApp(focusedClip);
  // Called before the early returns, because hooks must run in the same order on each render;
  // hence the id may be undefined.
  const isLocked = useLocked(clip?.id);
  if (!clip || clip.kind === 'audio') {
    return <EmptyState icon="looks" title={t('Select a video clip')} text={t('Its colour nodes show here.')}>{clip && <OtherHalf clip={clip} />}</EmptyState>;
  }
  const grade = findNodeGrade(clip);
  // Keyed by clip, so that focusing another clip starts with n1 selected and doesn't carry over an
  // id from the former clip's graph.
  if (grade) return <Nodes key={clip.id} clip={clip} grade={grade} />;
  // The button passes a change that does nothing: nodeGradeEdit adds the missing effect itself
  // before it calls the change.
  return (
    <EmptyState
      icon="looks" title={t('No colour nodes on this clip')}
      text={isLocked ? t('This track is locked. Unlock it first.') : t('Grade with nodes: serial corrections, parallel mixes and keyed layers.')}
    >
      <Button variant="primary" disabled={isLocked} onClick={() => mutate(t('Add Color Nodes'), nodeGradeEdit(clip.id, () => undefined))}>{t('Add Color Nodes')}</Button>
    </EmptyState>
  );
}

export default { 'color-nodes': ColorNodesPanel } satisfies PanelViews;
