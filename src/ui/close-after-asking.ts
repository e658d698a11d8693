/** For dialogs that hold work: Escape or a press beside them must not throw it away. */

import { askConfirm } from './prompt-store.ts';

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

/** Closes at once when there is nothing to lose. */
export async function closeAfterAsking(loss: Loss | false | null | undefined, close: () => void): Promise<void> {
  const answer =
    loss &&
    (await askConfirm(loss.title, loss.text, [
      { key: 'stay', label: 'Weiter bearbeiten', variant: 'ghost' },
      { key: 'discard', label: 'Verwerfen', variant: 'danger' },
    ]));
  if (!loss || answer === 'discard') close();
}
