/** What people write in a table or a file for a box that is ticked, and for one that isn't. */

const YES = ['ja', 'j', 'x', 'yes', 'y', 'true', 'wahr', '1', 'on', 'an', '✓', '✔'];
const NO = ['', 'nein', 'n', 'no', 'false', 'falsch', '0', 'off', 'aus', '-', '–', '☐'];

export const isYesWord = (text: string) => YES.includes(text.trim().toLowerCase());
export const isNoWord = (text: string) => NO.includes(text.trim().toLowerCase());
