import { useSyncExternalStore } from 'react';
import type { ButtonProps } from './Button';
import { Button } from './Button';
import type { DialogProps } from './Dialog';
import { Dialog } from './Dialog';

export interface Question<Answer> extends Pick<DialogProps, 'title' | 'tone'> {
  text: string;
  /** The buttons, the filled one last. `safe` marks the one that a hasty Enter may press. */
  answers: readonly { answer: Answer; label: string; variant?: ButtonProps['variant']; safe?: boolean }[];
}

interface Waiting {
  id: number;
  question: Question<unknown>;
  settle(answer: unknown): void;
}

let lastId = 0;
let waiting: readonly Waiting[] = [];
const listeners = new Set<() => void>();

function setWaiting(next: readonly Waiting[]): void {
  waiting = next;
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => { listeners.delete(listener); };
}

/**
 * Puts a question to the person from wherever work goes on. Null when they close it without an answer. `settled` answers in their place
 * once it ends.
 */
export function ask<Answer>(question: Question<Answer>, settled?: Promise<Answer>): Promise<Answer | null> {
  return new Promise((resolve) => {
    const one: Waiting = {
      id: ++lastId,
      question,
      settle: (answer) => {
        setWaiting(waiting.filter((other) => other !== one));
        resolve(answer as Answer | null);
      },
    };
    setWaiting([...waiting, one]);
    void settled?.then(one.settle);
  });
}

/** Shows what {@link ask} asks, one question after the other. The window has one of these. */
export function Questions() {
  const [first] = useSyncExternalStore(subscribe, () => waiting);
  if (!first) return null;
  const { id, question: { title, tone, text, answers }, settle } = first;
  return (
    <Dialog
      key={id} open title={title} tone={tone} onClose={() => settle(null)}
      actions={answers.map(({ answer, label, variant, safe }) => (
        <Button key={label} variant={variant} data-safe={safe || undefined} onClick={() => settle(answer)}>{label}</Button>
      ))}
    >
      {text}
    </Dialog>
  );
}
