/** Text as the engine reports it, made fit for searching and editing in another program. */

/** Ligatures become their letters; control codes, which fonts without a letter table give, are dropped. */
export function plainLetters(text: string): string {
  return text.replace(/[\ufb00-\ufb06]/g, (ligature) => ligature.normalize('NFKC')).replace(/[^\P{Cc}\t\n]/gu, '');
}
