/** A hyphen at the end of a line mostly divides a word. Before a conjunction it stands for a part that is left out. */

const CONJUNCTION = /^(?:und|oder|bzw\.?|sowie|bis|noch|als|wie|u\.|o\.|and|or|to)$/;

/** Words whose last syllable only looks like a conjunction. */
const DIVIDED_WORD = /(?:den-noch|(?:so|irgend)-wie|kür-bis|(?:au|brut|fo|in|kon|mot|net|pho|por|ve)-to)$/i;

/** "Ein- und Ausgang". `before` ends the line, hyphen included; `word` is the first one of the next line. */
export function goesOnWithConjunction(before: string, word: string): boolean {
  return CONJUNCTION.test(word) && !DIVIDED_WORD.test(before + word);
}
