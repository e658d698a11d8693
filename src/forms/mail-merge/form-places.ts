/** Names, and the forms of a mail merge in which something is the matter with them, as "Ort (Formulare 3, 17)". */

import { listWithMore } from '../../formats/list-text.ts';

const MOST_FORMS_NAMED = 20;

export class FormPlaces {
  private readonly forms = new Map<string, Set<number>>();

  /** `form` counts from 1. */
  add(names: readonly string[], form: number): void {
    for (const name of names) this.forms.set(name, (this.forms.get(name) ?? new Set()).add(form));
  }

  get texts(): string[] {
    return Array.from(this.forms, ([name, forms]) => {
      return `${name} (${forms.size === 1 ? 'Formular' : 'Formulare'} ${listWithMore([...forms], MOST_FORMS_NAMED)})`;
    });
  }
}
