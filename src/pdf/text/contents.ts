/** What tells a table of contents from one that holds data, where no dots lead to its pages. */

/** Lists of prices, members or works are data, though their titles end alike. */
const TITLE =
  /^\s*(?:inhalt|inhaltsübersicht|(?:inhalts|abbildungs|tabellen|anlagen|anhangs?|kapitel)verzeichnis|verzeichnis der (?:abbildungen|tabellen|anlagen|anhänge)|(?:table of )?contents|list of (?:figures|tables))\s*:?\s*$/iu;

export const isContentsTitle = (text: string): boolean => TITLE.test(text);

/** Whole numbers that never fall. */
export const arePageNumbers = (texts: readonly string[]): boolean =>
  texts.every((text, index) => /^\d{1,4}$/.test(text) && Number(text) >= (index === 0 ? 1 : Number(texts[index - 1])));

const FIRST_CHAPTER =
  /^(?:einleitung|einführung|vorwort|zusammenfassung|introduction|preface|foreword|(?:executive )?summary|avant-propos|introducción|introduzione|inleiding|inledning|johdanto|wstęp)$/iu;

/** Where the contents have no title: what reports begin with. */
export const isFirstChapter = (text: string): boolean => FIRST_CHAPTER.test(text.trim());
