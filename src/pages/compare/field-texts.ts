/** What stands in a page's form fields and in text boxes laid over it. The engine leaves it out of the page's text. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { type EngineField, isFieldTicked } from '../../pdf/engine-fields.ts';
import { readableName } from '../../pdf/tex-strings.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { shownInField, type TypedAnnotation, takesText, typedIntoBox } from '../../pdf/text/typed-text.ts';

type Piece = Pick<PageTextItem, 'str' | 'hasEOL'>;

/** Boxes and options say what they are for: several may stand behind the same words. */
function textOf(field: EngineField): string {
  const { checkBox, radioButton, buttonValue } = field;
  if (checkBox) {
    const name = field.alternativeText || field.fieldName?.split('.').at(-1);
    return isFieldTicked(field) ? `${name} angekreuzt` : '';
  }
  if (radioButton) return buttonValue && isFieldTicked(field) ? readableName(buttonValue) : '';
  return takesText(field) ? shownInField(field).trim() : '';
}

const shownText = (annotation: TypedAnnotation) =>
  annotation.subtype === 'Widget' ? textOf(annotation) : typedIntoBox(annotation);

/** The page's text with each value behind the words that stand left of it, else at the end. */
export async function withFieldTexts(page: PDFPageProxy, items: readonly PageTextItem[]): Promise<Piece[]> {
  const fields = page.isPureXfa ? [] : ((await page.getAnnotations()) as TypedAnnotation[]);
  const behind = new Map<number, string[]>();
  for (const field of fields) {
    const value = shownText(field);
    if (!value) continue;
    const [x1, y1, , y2] = field.rect;
    const label = items.findLastIndex(
      ({ str, transform: [, , , , x, y] }) => str.trim() && x < x1 && y > y1 - 2 && y < y2,
    );
    const at = label < 0 ? items.length - 1 : label;
    behind.set(at, [...(behind.get(at) ?? []), value]);
  }
  const values = (at: number) => (behind.get(at) ?? []).map((value): Piece => ({ str: ` ${value} ` }));
  return [...values(-1), ...items.flatMap((item, index) => [item, ...values(index)])];
}
