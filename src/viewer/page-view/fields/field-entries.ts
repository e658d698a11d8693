/** What the form fields on the pages hold, and who is entering it. */

export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** The shown text, whether it is ticked, or the chosen values. */
export type FieldState = string | boolean | string[];

export interface FieldChange {
  id: string;
  page: number;
  before: FieldState;
  after: FieldState;
  /** The form's own scripts entered it after the others. */
  follows?: boolean;
}

/** Of a field on a page that isn't drawn: what the engine's store holds for it, nothing while it is as in the file. */
export interface StoredChange {
  id: string;
  before?: object;
  after?: object;
}

export interface FieldChanges {
  /** More than one for options of which one is chosen, and for a form that was reset. */
  changes: FieldChange[];
  stored: StoredChange[];
}

export const FIELDS = ':is(.annotationLayer, .xfaLayer) :is(input, textarea, select)[data-element-id]';

/** In a dynamic XFA form. The engine keeps what is entered there in another way. */
export const isXfa = (field: Element) => field.closest('.xfaLayer') !== null;

export const fieldOf = ({ target }: Event) =>
  target instanceof Element && target.matches(FIELDS) ? (target as Field) : null;

export const isTick = (field: Field): field is HTMLInputElement => field.type === 'checkbox' || field.type === 'radio';

export function stateOf(field: Field): FieldState {
  if (field instanceof HTMLSelectElement) return [...field.selectedOptions].map(({ value }) => value);
  return isTick(field) ? field.checked : field.value;
}

export const isSame = (one: FieldState | undefined, other: FieldState) => JSON.stringify(one) === JSON.stringify(other);

let isEntering = false;

/** Whether what is being entered comes from a step, not from the person. */
export const isEnteringStep = () => isEntering;

export function whileEntering(enter: () => void): void {
  isEntering = true;
  try {
    enter();
  } finally {
    isEntering = false;
  }
}
