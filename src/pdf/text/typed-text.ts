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

/** Of a text field or a choice. */
export function typedIntoField({ fieldType, fieldValue, password }: EngineField): string {
  return !password && (fieldType === 'Tx' || fieldType === 'Ch') ? [fieldValue ?? []].flat().join(' ').trim() : '';
}

export function typedIntoBox(annotation: TypedAnnotation): string {
  return annotation.subtype === 'FreeText' && isSeen(annotation)
    ? (annotation.contentsObj?.str || annotation.richText?.str || '').trim()
    : '';
}

export interface TypedText {
  /** Of the field or box in the engine. */
  id: string;
  text: string;
}

/** The fields and text boxes that can be seen on the page, the empty ones too. */
export async function typedTexts(page: PDFPageProxy): Promise<TypedText[]> {
  if (page.isPureXfa) return [];
  const annotations = (await page.getAnnotations()) as TypedAnnotation[];
  return annotations.filter(isSeen).flatMap((annotation) => {
    const { id, subtype, fieldType, password } = annotation;
    if (subtype === 'FreeText') return { id, text: typedIntoBox(annotation) };
    const takesText = subtype === 'Widget' && !password && (fieldType === 'Tx' || fieldType === 'Ch');
    return takesText ? { id, text: typedIntoField(annotation) } : [];
  });
}
