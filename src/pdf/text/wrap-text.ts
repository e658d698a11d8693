/** Breaks a text into lines that fit a width, however the width is measured. */

type Measure = (text: string) => number;

/** How many characters from `start` on fit, at least one. Measures short pieces only, however long the text is. */
function fittingLength(characters: readonly string[], start: number, measure: Measure, maxWidth: number): number {
  const left = characters.length - start;
  const fits = (length: number) => measure(characters.slice(start, start + length).join('')) <= maxWidth;
  let fitting = 1;
  let tooLong = 2;
  while (tooLong <= left && fits(tooLong)) {
    fitting = tooLong;
    tooLong *= 2;
  }
  tooLong = Math.min(tooLong, left + 1);
  while (tooLong - fitting > 1) {
    const middle = (fitting + tooLong) >> 1;
    if (fits(middle)) fitting = middle;
    else tooLong = middle;
  }
  return fitting;
}

/** Cuts the longest prefix that fits off a line that is too wide, again and again; gives the pieces and the rest. */
function cutWideLine(line: string, measure: Measure, maxWidth: number): string[] {
  const characters = Array.from(line);
  const pieces: string[] = [];
  let start = 0;
  do {
    const length = fittingLength(characters, start, measure, maxWidth);
    pieces.push(characters.slice(start, start + length).join(''));
    start += length;
  } while (start < characters.length);
  return pieces;
}

function wrapParagraph(paragraph: string, measure: Measure, maxWidth: number): string[] {
  const lines: string[] = [];
  let line = '';
  const startLine = (text: string) => {
    const pieces = cutWideLine(text, measure, maxWidth);
    line = pieces.pop() ?? '';
    lines.push(...pieces);
  };
  for (const run of paragraph.replaceAll('\t', '    ').match(/\s+|\S+/g) ?? []) {
    if (line === '') startLine(run);
    else if (measure(line + run) <= maxWidth) line += run;
    else {
      lines.push(line.trimEnd());
      startLine(run.trimStart());
    }
  }
  return [...lines, line.trimEnd()];
}

/** Every paragraph gives at least one line; a word wider than the line is cut. */
export function wrapText(text: string, measure: Measure, maxWidth: number): string[] {
  return text
    .replace(/\r\n?/g, '\n')
    .split('\n')
    .flatMap((paragraph) => wrapParagraph(paragraph, measure, maxWidth));
}
