/** Puts a question to the person, as `ask` of `renderer/ui` does. Null: no answer. */
export type AskPerson = <Answer>(question: {
  title: string;
  text: string;
  answers: { answer: Answer; label: string; variant?: 'ghost' | 'secondary' | 'primary'; safe?: boolean }[];
}, settled?: Promise<Answer>) => Promise<Answer | null>;
