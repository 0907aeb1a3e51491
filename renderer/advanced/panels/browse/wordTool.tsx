import type { ToolbarControl } from '../../../ui';
import { Button } from '../../../ui';

/** A quiet button for a `Toolbar`, by its word alone; too little room moves it into the menu at the end. */
export const wordTool = (label: string, run: () => void): ToolbarControl => ({
  key: label, control: <Button variant="ghost" size="sm" onClick={run}>{label}</Button>, menu: [{ label, run }],
});
