import { useState } from 'react';

/** The record that a dialog edits, for its `Form`: `<Form rows={ROWS} {...form} />`. */
export function useFormValues<Values extends object>(first: Values | (() => Values)) {
  const [stored, setStored] = useState(first);
  /** The record as a control that moves would leave it: the other rows follow. */
  const [tried, setTried] = useState<Values | null>(null);
  const onChange = (next: Values) => {
    setStored(next);
    setTried(null);
  };
  return { values: tried ?? stored, onChange, onPreview: setTried };
}
