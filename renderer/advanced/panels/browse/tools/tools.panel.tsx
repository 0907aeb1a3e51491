/*
 * Shows a column of buttons, one for each distinct `slot` in `TOOLS`, and takes a tool by
 * dispatching its command. The buttons keep no state: which tool one shows follows from `tool` in
 * the store, so a change made elsewhere shows here too. The default export maps the panel's id to
 * its component, the form in which the registry gets it.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { EditorIconName } from '../../../../ui';
import { classes, EditorIcon } from '../../../../ui';
import type { Tool } from '../../../core/commands/catalogue/tools';
import { TOOLS } from '../../../core/commands/catalogue/tools';
import { useKeysInTips } from '../../../core/keys/commandKeys';
import { dispatch } from '../../../core/registry/commands';
import type { PanelViews } from '../../../core/registry/panels';
import type { ToolId } from '../../../core/state/timeline';
import { useApp } from '../../../core/store/useApp';
import './tools.css';

/** Tools have icons of their own names. */
export const toolIcons = Object.fromEntries(TOOLS.map(({ id }) => [id, id])) as Readonly<Record<ToolId, EditorIconName>>;

/**
 * A `Set` keeps the order of first appearance, so the buttons stand as their slots first occur in
 * `TOOLS`, and no group is empty.
 */
const SLOTS = [...new Set(TOOLS.map(({ slot }) => slot))].map((slot) => TOOLS.filter((tool) => tool.slot === slot));

const choose = ({ id }: Tool) => void dispatch(`tool.${id}`);

/** Tools that share a button: it shows the one in use, and a right press takes the next. */
function ToolSlot({ tools }: { tools: readonly Tool[] }) {
  const withKeys = useKeysInTips();
  const inUse = useApp((state) => tools.findIndex(({ id }) => id === state.tool));
  // -1 means that none of these tools is in use. The button then shows its first one, and
  // `aria-pressed` still reads `inUse`, so it doesn't look pressed.
  const at = Math.max(0, inUse);
  const tool = tools[at]!;
  const { id, label, description } = tool;
  return (
    <button
      type="button" aria-label={label} aria-pressed={inUse >= 0} className={classes('mv-btn mv-btn--ghost tools-slot', tools.length > 1 && 'has-more')}
      data-tip={`${withKeys(label, `tool.${id}`)} — ${description}`}
      onClick={() => choose(tool)}
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        // The remainder leads from the last tool back to the first: of three, at 2, (2 + 1) % 3 =
        // 0. A single tool takes itself.
        choose(tools[(at + 1) % tools.length]!);
      }}
    >
      <EditorIcon name={toolIcons[id]} size={16} />
    </button>
  );
}

/** What the mouse does on the timeline and on the picture. */
function ToolsPanel() {
  return (
    <div className="tools" role="toolbar" aria-label={t('Tools')} aria-orientation="vertical">
      {SLOTS.map((tools) => <ToolSlot key={tools[0]!.slot} tools={tools} />)}
    </div>
  );
}

export default { tools: ToolsPanel } satisfies PanelViews;
