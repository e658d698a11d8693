/** Tells the lines of an address from those of running text. */

/** In words and letters: longer lines are those of running text. */
const LONGEST = { words: 6, letters: 45 };
/** A line can't end here, whatever the next begins with. */
const GOES_ON =
  /(?:[^\s-]-|[,(/&+–]|\s(?:und|oder|der|die|das|den|dem|des|ein|eine|einer|zu|zum|zur|von|vom|im|in|am|an|für|mit|bei|auf|and|or|of|the|for|to|in|a))\s*$/i;

/**
 * Whether every line was ended on purpose: all are short, and each begins like a new one. The widest of them leave no
 * room for the next word, but running text would have a line that begins in the middle of a sentence.
 */
export function areOwnLines(lines: readonly string[]): boolean {
  const isShort = (text: string) => text.length <= LONGEST.letters && text.split(/\s+/).length <= LONGEST.words;
  return (
    lines.length > 1 &&
    lines.every(isShort) &&
    lines.slice(1).every((text) => /^[\p{Lu}\d+(]/u.test(text)) &&
    !lines.slice(0, -1).some((text) => GOES_ON.test(text))
  );
}
