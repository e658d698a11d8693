/** What people typed into a page's form fields and into text boxes laid over it. The engine leaves it out of the page's text. */

import type { PDFPageProxy } from 'pdfjs-dist';
import type { EngineField } from '../engine-fields.ts';

/** Many fill in forms without fields this way. */
interface TextBox {
  contentsObj?: { str: string };
  richText?: { str: string } | null;
  annotationFlags?: number;
}

export type TypedAnnotation = EngineField & TextBox;

const [HIDDEN, NO_VIEW] = [2, 32];

export const isSeen = ({ annotationFlags = 0 }: Pick<TextBox, 'annotationFlags'>) =>
  !(annotationFlags & (HIDDEN | NO_VIEW));

/** A text field or a choice whose entry is no secret. */
export const takesText = ({ fieldType, password }: EngineField): boolean =>
  !password && (fieldType === 'Tx' || fieldType === 'Ch');

/** What was entered since the file was opened. */
export interface NewEntry {
  value?: unknown;
  /** What a script has made of it. */
  formattedValue?: string | null;
}

/** What a text field or a choice shows: "1.200,00" where it holds "1200", and the name of an option. */
export function shownInField(field: EngineField, entered?: NewEntry): string {
  const { fieldType, fieldValue, textContent, options, multiLine, comb } = field;
  const isNew = entered?.value !== undefined && entered.value !== fieldValue;
  const values = [(isNew ? entered.value : fieldValue) ?? []].flat().map(String);
  if (fieldType === 'Ch') {
    return values
      .map((value) => options?.find((option) => option.exportValue === value)?.displayValue ?? value)
      .join(', ');
  }
  if (entered?.formattedValue) return entered.formattedValue;
  return isNew || multiLine || comb ? values.join(' ') : (textContent?.join(' ') ?? values.join(' '));
}

export function typedIntoBox(annotation: TypedAnnotation): string {
  return annotation.subtype === 'FreeText' && isSeen(annotation)
    ? (annotation.contentsObj?.str || annotation.richText?.str || '').trim()
    : '';
}

export interface TypedText {
  /** Of the field or box in the engine. */
  id: string;
  /** What it shows, with what was entered since the file was opened. */
  shown: (entered?: NewEntry) => string;
}

/** The fields and text boxes that can be seen on the page, the empty ones too. */
export async function typedTexts(page: PDFPageProxy): Promise<TypedText[]> {
  if (page.isPureXfa) return [];
  const annotations = (await page.getAnnotations()) as TypedAnnotation[];
  return annotations.filter(isSeen).flatMap((annotation) => {
    const { id, subtype } = annotation;
    if (subtype === 'FreeText') return { id, shown: () => typedIntoBox(annotation) };
    const isEntry = subtype === 'Widget' && takesText(annotation);
    return isEntry ? { id, shown: (entered) => shownInField(annotation, entered) } : [];
  });
}
