/** An IBAN has check digits: where they don't fit, one of its groups is misread, and all are offered for review. */

import { ibanCheckDigitsOk } from '../../formats/iban.ts';
import { DOUBTFUL, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

const [LABEL, WHOLE] = [/^IBAN\W?$/i, /^[A-Z]{2}\d{13,32}[.,;]?$/];
/** "DE89" may be read as "DEB9" or "DEB89", never as small letters. */
const [FIRST_GROUP, GROUP] = [/^(?:D[A-Z0-9€]{3}|D[A-Z]{2}\d{2}|[A-Z]{2}\d{2})$/, /^(?=.*\d)[A-Z\d]{1,5}[.,;]?$/i];
const [FEWEST_GROUPS, MOST_GROUPS] = [4, 9];

/** The groups that begin with this word. None when it is no IBAN. */
function groupsFrom(words: readonly Reading[], from: number): Reading[] {
  const [before, first] = [words[from - 1]?.text.trim() ?? '', words[from].text.trim()];
  if (WHOLE.test(first)) return [words[from]];
  if (!LABEL.test(before) && !FIRST_GROUP.test(first)) return [];
  const further = words.slice(from + 1, from + MOST_GROUPS);
  const end = further.findIndex(({ text }) => !GROUP.test(text.trim()));
  const groups = [words[from], ...(end < 0 ? further : further.slice(0, end))];
  return groups.length < FEWEST_GROUPS ? [] : groups;
}

/** Makes words doubtful, so that they are reviewed. */
export function offerBrokenIbans(lines: readonly RecognizedLine[]): void {
  for (const { words } of lines) {
    for (let from = 0; from < words.length; from++) {
      const groups = groupsFrom(words, from);
      if (groups.length === 0) continue;
      const texts = groups.map(({ text }) => text.replace(/[\s.,;]/g, ''));
      // Another number may stand behind it.
      const isRight = texts.some((_, index) => ibanCheckDigitsOk(texts.slice(0, index + 1).join('')));
      if (!isRight) for (const word of groups) word.confidence = Math.min(word.confidence, DOUBTFUL);
      from += groups.length - 1;
    }
  }
}
