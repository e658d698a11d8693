/** Where a font has no bold letters, programs draw the plain ones with an outline. Their names then say nothing. */

import { AnnotationMode, OPS, type PDFPageProxy } from 'pdfjs-dist';

const FILLED_WITH_OUTLINE = 2;

const lettersOf = (text: string) => text.normalize('NFKC').replace(/\s/g, '');

interface Shown {
  heavy: boolean;
  text: string;
}

/** What is drawn one after another in one way. */
async function shownTexts(page: PDFPageProxy): Promise<Shown[]> {
  const { fnArray, argsArray } = await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE });
  if (!fnArray.some((operator, index) => isOutlined(operator, argsArray[index]))) return [];
  const saved: boolean[] = [];
  const shown: Shown[] = [];
  let heavy = false;
  for (const [index, operator] of fnArray.entries()) {
    if (operator === OPS.save) saved.push(heavy);
    if (operator === OPS.restore) heavy = saved.pop() ?? false;
    if (operator === OPS.setTextRenderingMode) heavy = isOutlined(operator, argsArray[index]);
    if (operator !== OPS.showText) continue;
    const glyphs = argsArray[index][0] as ({ unicode?: string } | number | null)[];
    const text = lettersOf(glyphs.map((glyph) => (glyph as { unicode?: string } | null)?.unicode ?? '').join(''));
    const last = shown.at(-1);
    if (last?.heavy === heavy) last.text += text;
    else shown.push({ heavy, text });
  }
  return shown;
}

const isOutlined = (operator: number, args: unknown[] | null) =>
  operator === OPS.setTextRenderingMode && args?.[0] === FILLED_WITH_OUTLINE;

/** Tells the texts that are only drawn in this way. */
export async function readHeavyTexts(page: PDFPageProxy): Promise<(text: string) => boolean> {
  const shown = await shownTexts(page);
  return (text) => {
    const letters = shown.length > 0 ? lettersOf(text) : '';
    const holding = letters ? shown.filter((one) => one.text.includes(letters)) : [];
    return holding.length > 0 && holding.every(({ heavy }) => heavy);
  };
}
