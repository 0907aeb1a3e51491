import { useEffect, useRef } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { Button } from '../../ui';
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
  const box = useRef<HTMLDivElement>(null);
  const hasJustBegun = run.pct === 0;
  // In a small window it appears below the edge of its panel, and the button that was pressed merely turns grey.
  useEffect(() => { if (hasJustBegun) box.current?.scrollIntoView({ block: 'nearest' }); }, [hasJustBegun]);
  return (
    <div ref={box} className="tool-status">
      <p role="status" className="mv-hint">{text}</p>
      <Button once size="sm" variant="ghost" disabled={run.isStopping} onClick={() => stopTool(name)}>{t('Stop')}</Button>
    </div>
  );
}
