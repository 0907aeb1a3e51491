/** Notices between the parts of the editor screen, which don't know each other. */
export interface EditorEvents {
  /** Asks the inspector to show a tab. */
  'vyk:tab': string;
  /** Takes whoever works by keyboard into the inspector, past the clips that focusing would select. */
  'vyk:inspect': undefined;
  /** The playhead was put somewhere: the timeline shows that place. */
  'vyk:seek': undefined;
  /** Opens the export dialog. */
  'vyk:export': undefined;
  /** Opens the screen-recording dialog. */
  'vyk:record': undefined;
}

export function sendEditorEvent<Name extends keyof EditorEvents>(name: Name, detail?: EditorEvents[Name]): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Answers the end of the subscription. */
export function onEditorEvent<Name extends keyof EditorEvents>(name: Name, listener: (detail: EditorEvents[Name]) => void): () => void {
  const handle = (event: Event) => listener((event as CustomEvent<EditorEvents[Name]>).detail);
  window.addEventListener(name, handle);
  return () => window.removeEventListener(name, handle);
}
