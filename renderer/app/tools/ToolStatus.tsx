import { StopButton } from '../../ui';
import './tools.css';
import type { ToolRun } from './toolRuns';
import { stopTool } from './toolRuns';

export interface ToolStatusProps {
  /** Of the run. */
  name: string;
  run: ToolRun;
  text: string;
}

/** What a tool is doing, and how to end it. */
export function ToolStatus({ name, run, text }: ToolStatusProps) {
  return (
    <div className="tool-status">
      <p role="status" className="mv-hint">{text}</p>
      <StopButton size="sm" variant="ghost" disabled={run.isStopping} onStop={() => stopTool(name)} />
    </div>
  );
}
