/** Form fields as the rendering engine describes them. */

import type { Rect } from './geometry/rect.ts';

export interface EngineField {
  id: string;
  subtype?: string;
  /** "Tx" for text, "Ch" for a choice, "Btn" for boxes, options and buttons. */
  fieldType?: string;
  fieldName?: string;
  alternativeText?: string;
  fieldValue?: string | string[] | null;
  /** The lines that the file draws; a script may have put "13,50 €" there for "13.5". */
  textContent?: string[];
  /** Of a choice. */
  options?: { exportValue: string; displayValue: string }[];
  multiLine?: boolean;
  /** One box for each letter. */
  comb?: boolean;
  password?: boolean;
  checkBox?: boolean;
  /** What the field holds when this box is ticked. */
  exportValue?: string;
  radioButton?: boolean;
  /** What the group holds when this option is chosen. */
  buttonValue?: string | null;
  rect: Rect;
  hidden?: boolean;
  noView?: boolean;
}

/** Of a box or an option. */
export const isFieldTicked = ({ checkBox, fieldValue, exportValue, buttonValue }: EngineField) =>
  Boolean(fieldValue) && fieldValue !== 'Off' && fieldValue === (checkBox ? exportValue : buttonValue);
