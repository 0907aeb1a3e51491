import { simpleStore } from './simpleStore';

type Ask = () => Promise<boolean>;

let ask: Ask | undefined;

/** The editor screen says how a person is asked about unsaved changes. Answers the end of that. */
export function setLeavingQuestion(question: Ask): () => void {
  ask = question;
  return () => { if (ask === question) ask = undefined; };
}

/** True when the open project may make room: it has no unsaved changes, or the person saved them or let them go. */
export async function askBeforeLeaving(): Promise<boolean> {
  simpleStore.applyPendingEdits();
  return !simpleStore.get().dirty || !ask || ask();
}
