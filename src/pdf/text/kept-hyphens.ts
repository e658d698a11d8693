/**
 * A hyphen at the end of a line mostly divides a word. Before a conjunction it stands for a part that is left out, and
 * English writes many compounds with one.
 */

const CONJUNCTION = /^(?:und|oder|bzw\.?|sowie|bis|noch|als|wie|u\.|o\.|and|or|to)$/;

/** Words whose last syllable only looks like a conjunction. */
const DIVIDED_WORD = /(?:den-noch|(?:so|irgend)-wie|kür-bis|(?:au|brut|fo|in|kon|mot|net|pho|por|ve)-to)$/i;

/** What English adds to another word with a hyphen, as in "part-time" and "low-income"; no syllables of other words. */
const ENGLISH_SECOND =
  /^(?:time|term|income|level|related|sized?|scale|year|quality|risk|specific|adjusted|employed|funded|owned|wide|profit|making|free)\b/;
const ENGLISH_FIRST =
  /(?:^|\s)(?:part|full|long|short|low|middle|high|medium|small|large|self|non|well|multi|one|two|three|four|five|six|ten|not-for|decision|policy|tax|duty|community|evidence|market|health|work|age|gender|sex|state|privately|publicly|federally|nation|world|country|city|industry)-$/i;

/** These stand behind any word, as in "cereal-based". */
const AFTER_ANY = /^(?:based|driven)\b/;
const DIVIDED_BEFORE = /(?:^|\s)(?:a|de|over)-$/i;

/** `before` ends the line, hyphen included; `next` begins with the word of the next line. */
export function isEnglishCompound(before: string, next: string): boolean {
  if (AFTER_ANY.test(next)) return !DIVIDED_BEFORE.test(before);
  return ENGLISH_SECOND.test(next) && ENGLISH_FIRST.test(before);
}

/** As in "öffentlich-rechtlich" and "deutsch-französisch": German joins whole adjectives with a hyphen. */
export const areJoinedAdjectives = (before: string, next: string): boolean =>
  /(?:lich|isch|deutsch)-$/i.test(before) && /^\p{Ll}{3,}(?:lich|isch)(?:e[mnrs]?)?(?!\p{L})/u.test(next);

/** As in "10-jährig", "EU-weit" and "T-förmig": no syllable ends like these. `before` ends the line, hyphen included. */
export const endsInOwnPart = (before: string): boolean => /(?:[\d\p{Lu}]|(?<!\p{L})\p{L})[-\u2010]$/u.test(before);

/** "Ein- und Ausgang". `before` ends the line, hyphen included; `word` is the first one of the next line. */
export function goesOnWithConjunction(before: string, word: string): boolean {
  return CONJUNCTION.test(word) && !DIVIDED_WORD.test(before + word);
}

const ADDRESS_PART = /@|:\/\/|^\(?www\./i;
/** A narrow cell can hold the end of an address alone: "kanzlei-", "muster.de". */
const ADDRESS_END = /^[\p{Ll}\d][\p{Ll}\d.-]*\.(?:de|at|ch|eu|com|net|org|info)(?![\p{L}\d])/u;

/** Addresses of mail and websites are never divided: a hyphen in them belongs to them. */
export function isInAddress(before: string, next: string): boolean {
  const first = next.split(/\s/)[0];
  return ADDRESS_PART.test(before.split(/\s/).at(-1)!) || first.includes('@') || ADDRESS_END.test(first);
}

/** An address that goes on in the next line without a hyphen, as TeX breaks it: behind or before one of its own signs. */
export function isAddressDivided(before: string, next: string): boolean {
  const [last, first] = [before.split(/\s/).at(-1)!, next.split(/\s/)[0]];
  if (/^@[\p{L}\p{N}-]+\.\p{L}/u.test(first)) return /[\p{L}\p{N}]$/u.test(last);
  if (!ADDRESS_PART.test(last)) return false;
  return (
    /[@_=&?%]$/.test(last) || /^[./?&=#_][\p{L}\p{N}]/u.test(first) || (last.endsWith('.') && /^\p{Ll}/u.test(first))
  );
}
