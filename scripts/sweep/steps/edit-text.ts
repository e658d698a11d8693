/** Types over a word: with letters that few pages have, and in a paragraph with more than its line has room for. */

import type { SweepStep } from '../step.ts';
import { chooseWord, judgeWordEdit, typeOver } from '../word-edit.ts';

const typingStep = (name: string, inParagraph: boolean, typed: string): SweepStep => ({
  name,
  endings: ['pdf'],
  share: 0.05,
  async run({ bytes }) {
    const edit = await chooseWord(bytes, inParagraph, typed);
    return judgeWordEdit(edit, bytes, await typeOver(bytes, edit));
  },
});

export const newLettersStep = typingStep('edit: type new letters', false, 'Größe');
export const paragraphStep = typingStep('edit: change a paragraph', true, 'Maßnahme über');
