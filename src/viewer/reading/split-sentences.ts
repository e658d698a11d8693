/** Splits German text into sentences, for reading it aloud one by one. */

/** A sentence may end here: punctuation, perhaps a closing quotation mark, a blank, and something that can begin one. */
const POSSIBLE_END = /[.!?…:;]["“”»]?\s+(?=[A-ZÄÖÜ\d„"(«])/g;

/** The point belongs to single letters ("z. B.", "d.h.") or to an abbreviation, also to one in brackets or behind a hyphen. */
const ABBREVIATION_END =
  /(?:^|[\s(["„«/-])(?:(?:[A-Za-zÄÖÜäöü]\.)*[A-Za-zÄÖÜäöü]|[A-ZÄÖÜa-zäöüß]+str|Nr|Abs|Art|bzw|ca|Dr|Prof|vgl|ggf|inkl|zzgl|usw|etc|Str|Tel|Fa|St|Mio|Mrd|S|Jan|Feb|Aug|Sept|Okt|Nov|Dez)\.$/;

/** The point belongs to a day: "am 3.", "der 12.". */
const DAY_NUMBER_END = /(?:^|\s)(?:am|ab|bis|vom|zum|zur|im|seit|der|die|das|den|dem|des|jeden|jedes)\s+\d{1,4}\.$/i;

const MONTH_START =
  /^(?:Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember|Jan|Feb|Mär|Apr|Jun|Jul|Aug|Sep|Okt|Nov|Dez)(?![\p{L}\p{N}_])/u;

function pointEndsNothing(piece: string, rest: string): boolean {
  if (ABBREVIATION_END.test(piece)) return true;
  return /\d\.$/.test(piece) && (DAY_NUMBER_END.test(piece) || MONTH_START.test(rest));
}

/** From a title to its page in a table of contents. Nobody wants to hear the points. */
const DOT_LEADER = /(?:\s*\.){5,}\s*/g;

/** Where something is to be written. */
const EMPTY_LINE = /_{3,}/g;

/** Voices pass over boxes to tick, or name their shape. What stands behind a box is said first: "ja: angekreuzt". */
function withSpokenTicks(text: string): string {
  const first = text.search(/[☐☑☒]/);
  if (first < 0) return text;
  const boxes = text.slice(first).split(/(?=[☐☑☒])/);
  const spoken = boxes.map((box) => {
    const words = box
      .slice(1)
      .trim()
      .replace(/[.,:;]$/, '');
    return `${words && `${words}: `}${box[0] === '☐' ? 'nicht angekreuzt' : 'angekreuzt'}`;
  });
  return text.slice(0, first) + spoken.join(', ');
}

export function splitSentences(paragraph: string): string[] {
  const text = withSpokenTicks(paragraph.replace(DOT_LEADER, ', ').replace(EMPTY_LINE, ' '));
  const sentences: string[] = [];
  let start = 0;
  for (const { 0: end, index } of text.matchAll(POSSIBLE_END)) {
    const next = index + end.length;
    const piece = text.slice(start, index + end.trimEnd().length);
    if (pointEndsNothing(piece, text.slice(next))) continue;
    sentences.push(piece.trim());
    start = next;
  }
  sentences.push(text.slice(start).trim());
  return sentences.filter(Boolean);
}
