/** What people write in a table or a file for a box that is ticked, and for one that isn't. */

const YES = ['ja', 'j', 'x', 'yes', 'y', 'true', 'wahr', '1', 'on', 'an', '✓', '✔'];
const NO = ['', 'nein', 'n', 'no', 'false', 'falsch', '0', 'off', 'aus', '-', '–', '☐'];

export const isYesWord = (text: string) => YES.includes(text.trim().toLowerCase());
export const isNoWord = (text: string) => NO.includes(text.trim().toLowerCase());

const YES_BOX = /^(|.*[\s._:?-])(?:ja|yes)([\s_]?\d+)?$/i;
const NO_BOX = /^(|.*[\s._:?-])(?:nein|no)([\s_]?\d+)?$/i;

/**
 * The boxes "Raucher_ja" and "Raucher_nein", which answer one question. An empty one says nothing, while "nein" in its
 * column would read like an answer.
 */
export function boxesOfYesAndNo(names: readonly string[]): Set<string> {
  const parted = names.map((name) => name.replace(/(?<=\p{Ll})(?=(?:Ja|Nein|Yes|No)\d*$)/u, '_'));
  const keysOf = (box: RegExp) => parted.map((name) => box.exec(name)?.slice(1).join(' ')?.toLowerCase());
  const [yes, no] = [keysOf(YES_BOX), keysOf(NO_BOX)];
  const isPaired = (key: string | undefined, others: typeof yes) => key !== undefined && others.includes(key);
  return new Set(names.filter((_, index) => isPaired(yes[index], no) || isPaired(no[index], yes)));
}
