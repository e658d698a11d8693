/** Guesses a text's language from its most frequent small words. */

/** Twenty words per language; the order of the languages breaks ties. */
const STOP_WORDS: Readonly<Record<string, readonly string[]>> = {
  'de-DE': 'der die und das ist nicht mit den von zu ein eine für auf sich des dem im wird oder'.split(' '),
  'en-GB': 'the and of to is in that for with this are be on not or by it as from will'.split(' '),
  'fr-FR': 'le la les et des est une du que dans pour pas qui sur au avec par sont ce il'.split(' '),
  'es-ES': 'el la los las y que del en por con para una es se no su al lo como más'.split(' '),
  'it-IT': 'il di che e la per un una non sono del della gli con le si nel alla è anche'.split(' '),
  'nl-NL': 'de het een en van is dat niet op te zijn voor met die wordt aan ook bij om naar'.split(' '),
  'pl-PL': 'i w na się z nie do to że jest jak po o od za dla oraz przez są jego'.split(' '),
};

const FEWEST_WORDS = 8;

/** So many small words are no quotation and no chance. */
const CLEAR_HITS = 5;

const mainLanguage = (tag: string) => tag.slice(0, 2).toLowerCase();

/** How often the small words of each language occur, the most frequent first. */
function countHits(words: readonly string[]) {
  return Object.entries(STOP_WORDS)
    .map(([tag, list]) => ({ tag, hits: words.filter((word) => list.includes(word)).length }))
    .sort((a, b) => b.hits - a.hits);
}

const wordsOf = (text: string) => text.toLowerCase().match(/\p{L}+/gu) ?? [];

/** A tag such as "de-DE"; nothing for a short text, or when two languages fit about equally well. */
export function guessLanguage(text: string): string | undefined {
  const words = wordsOf(text);
  if (words.length < FEWEST_WORDS) return undefined;
  const [best, second] = countHits(words);
  if (best.hits < Math.max(3, 0.05 * words.length) || best.hits < 1.3 * second.hits) return undefined;
  return best.tag;
}

/** The text's language, where it plainly isn't the stated one. Of languages without a list here nothing can be said. */
export function plainlyOtherLanguage(text: string, stated: string): string | undefined {
  const guess = guessLanguage(text);
  if (!guess || mainLanguage(guess) === mainLanguage(stated)) return undefined;
  const hits = countHits(wordsOf(text));
  const hitsOf = (tag: string) => hits.find((one) => mainLanguage(one.tag) === mainLanguage(tag))?.hits;
  const own = hitsOf(stated);
  return own !== undefined && hitsOf(guess)! >= Math.max(CLEAR_HITS, 3 * own) ? guess : undefined;
}
