/** Breaks a text into lines that fit a width, however the width is measured. */

type Measure = (text: string) => number;

/** Cuts the longest prefix that fits off a line that is too wide, again and again; gives the pieces and the rest. */
function cutWideLine(line: string, measure: Measure, maxWidth: number): string[] {
  const pieces: string[] = [];
  let rest = Array.from(line);
  while (rest.length > 1 && measure(rest.join('')) > maxWidth) {
    let length = rest.length - 1;
    while (length > 1 && measure(rest.slice(0, length).join('')) > maxWidth) length--;
    pieces.push(rest.slice(0, length).join(''));
    rest = rest.slice(length);
  }
  return [...pieces, rest.join('')];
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
