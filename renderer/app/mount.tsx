import { createRoot } from 'react-dom/client';
import { pathForFile } from '../bridge/files';
import { AppShell } from './shell/AppShell';
import type { AdvancedEditor } from './shell/editors';
import { setAdvancedEditor } from './shell/editors';
import { openFiles } from './shell/openFiles';
import { TextMenu } from './shell/TextMenu';

/** Files may be dropped anywhere. The timeline's lanes take their own drops and stop them there. */
function takeDroppedFiles(): void {
  const carriesFiles = (event: DragEvent) => event.dataTransfer?.types.includes('Files') ?? false;
  // Entering an element is a step of the way too: a drop right after it is refused unless it was taken.
  for (const step of ['dragenter', 'dragover'] as const) {
    window.addEventListener(step, (event) => { if (carriesFiles(event)) event.preventDefault(); });
  }
  window.addEventListener('drop', (event) => {
    if (!carriesFiles(event) || event.defaultPrevented) return;
    event.preventDefault();
    void openFiles([...event.dataTransfer!.files].map(pathForFile).filter(Boolean));
  });
}

/** Draws the application into the page's root element. The advanced editor is loaded at its first use. */
export function mount(root: HTMLElement, advanced: () => Promise<AdvancedEditor>): void {
  setAdvancedEditor(advanced);
  createRoot(root).render(<><AppShell /><TextMenu /></>);
  takeDroppedFiles();
}
