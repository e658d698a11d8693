/** Names of files, and file names made of other people's texts. */

const FORBIDDEN = /[\\/:*?"<>|\p{Cc}]+/gu;
const LONGEST_PART = 80;

/** They turn letters around: "rechnung\u202Efdp.exe" would read "rechnungexe.pdf". */
const DIRECTION_MARKS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

/** A file's name as it may be shown. */
export function plainFileName(name: string): string {
  return name.replace(DIRECTION_MARKS, '');
}

/** A name that is only an ending, such as ".pdf", becomes empty. */
export function stripExtension(name: string): string {
  return name.replace(/\.[^.]+$/, '');
}

/** "2026/Mai/Rechnung.pdf" gives "Rechnung.pdf". */
export const baseName = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/** "Müller/Meier" gives "Müller-Meier". */
export function safeFileName(text: string): string {
  return text.replace(FORBIDDEN, '-').trim();
}

/** "Kapitel 1: Einleitung?" gives "Kapitel 1 Einleitung". At most 80 characters, possibly none. */
export function fileNamePart(text: string): string {
  const plain = text.replace(FORBIDDEN, ' ').replace(/\s+/g, ' ').trim();
  return Array.from(plain).slice(0, LONGEST_PART).join('').trimEnd();
}

/** The name for a part of a split document, from its bookmark. */
export function partFileName(title: string): string {
  return fileNamePart(title) || 'Teil';
}

/** Disks take names for the same that differ in case only, or in how an umlaut is put together. */
const nameKey = (name: string) => name.normalize('NFC').toLowerCase();

/** Gives a function that hands out each name once: the second "a.pdf" becomes "a (2).pdf". */
export function uniqueNamer(
  taken: Iterable<string> = [],
  mark = (number: number) => `(${number})`,
): (name: string) => string {
  const lastNumber = new Map(Array.from(taken, (name) => [nameKey(name), 1]));
  return (name) => {
    const ending = /(?<=[^/])\.[^./]+$/.exec(name)?.[0] ?? '';
    const stem = name.slice(0, name.length - ending.length);
    let number = lastNumber.get(nameKey(name)) ?? 1;
    let unique = name;
    while (lastNumber.has(nameKey(unique))) unique = `${stem} ${mark(++number)}${ending}`;
    lastNumber.set(nameKey(unique), 1).set(nameKey(name), number);
    return unique;
  };
}
