/** For dialogs that hold work: Escape or a press beside them must not throw it away. */

import { useEffect, useRef } from 'react';
import { askConfirm, type ConfirmChoice } from './prompt-store.ts';

export interface Loss {
  /** The question: "Gewählte Dateien verwerfen?" */
  title: string;
  /** What closing means for it. */
  text: string;
}

/** Characters; less is typed again as quickly as a question is answered. */
const LONG_TEXT = 20;

/** What discarding a written text means. */
export function textLoss(text: string): Loss | false {
  if (text.trim().length < LONG_TEXT) return false;
  return { title: 'Geschriebenen Text verwerfen?', text: 'Was du eingegeben hast, geht verloren.' };
}

/** Closes at once when there is nothing to lose. `gone` withdraws the question. */
export async function closeAfterAsking(
  loss: Loss | false | null | undefined,
  close: () => void,
  gone?: AbortSignal,
): Promise<void> {
  const choices: ConfirmChoice[] = [
    { key: 'stay', label: 'Weiter bearbeiten', variant: 'ghost' },
    { key: 'discard', label: 'Verwerfen', variant: 'danger' },
  ];
  const answer = loss && (await askConfirm(loss.title, loss.text, choices, gone));
  if (!loss || answer === 'discard') close();
}

type FindLoss = () => Loss | false | null | undefined;

const openDialogs = new Set<FindLoss>();

/** True while leaving the program would throw away what an open dialog holds. */
export const hasWorkInDialog = () => [...openDialogs].some((findLoss) => findLoss());

/** View hook for a dialog that holds work, shown only while it is open. Gives what closes it, after a question if need be. */
export function useLeaving(findLoss: FindLoss, close: () => void): () => void {
  const current = useRef(findLoss);
  /** Its work may end, and close the dialog, while the question stands. */
  const gone = useRef<AbortSignal>(undefined);
  useEffect(() => {
    current.current = findLoss;
  });
  useEffect(() => {
    const find = () => current.current();
    const leaving = new AbortController();
    gone.current = leaving.signal;
    openDialogs.add(find);
    return () => {
      openDialogs.delete(find);
      leaving.abort();
    };
  }, []);
  return () => void closeAfterAsking(findLoss(), close, gone.current);
}
