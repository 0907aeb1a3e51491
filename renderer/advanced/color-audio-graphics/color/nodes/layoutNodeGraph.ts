import type { NodeGraph } from '../../../../../src/core/catalogue/nodeGraph';

export interface NodeLayout {
  /** The upper left corner of each node's box, in pixels, by id. */
  pos: ReadonlyMap<string, { x: number; y: number }>;
  width: number;
  height: number;
}

/** Of a node's box. */
export const NODE = { width: 96, height: 40 };
const [LEFT, TOP, COLUMN, ROW] = [16, 14, 112, 58];

/** Nodes in columns: each stands to the right of all that feed it. */
export function layoutNodeGraph({ nodes }: NodeGraph): NodeLayout {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const columns = new Map<string, number>();
  const columnOf = (id: string): number => {
    let column = columns.get(id);
    if (column === undefined) {
      const inputs = byId.get(id)?.inputs ?? [];
      column = inputs.length > 0 ? 1 + Math.max(...inputs.map(columnOf)) : 0;
      columns.set(id, column);
    }
    return column;
  };
  const rows: number[] = [];
  const pos = new Map(nodes.map(({ id }) => {
    const column = columnOf(id);
    const row = rows[column] ?? 0;
    rows[column] = row + 1;
    return [id, { x: LEFT + column * COLUMN, y: TOP + row * ROW }];
  }));
  return { pos, width: LEFT + Math.max(1, rows.length) * COLUMN, height: TOP + Math.max(1, ...rows) * ROW };
}
