/** Dates as databases and other programs write them: "2026-02-03", also with the time of midnight behind it. */

const ISO_DATE = /^(\d{4})-(\d\d)-(\d\d)(?:[T ]00:00(?::00(?:\.0+)?)?Z?)?$/;

/** "03.02.2026"; any other text as it is. */
export function withGermanDate(text: string): string {
  const [, year, month, day] = ISO_DATE.exec(text.trim()) ?? [];
  return year ? `${day}.${month}.${year}` : text;
}
