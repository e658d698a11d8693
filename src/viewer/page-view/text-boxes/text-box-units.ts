/**
 * The engine's text boxes ignore that a large page may count in units of several points: there, they would be saved in
 * another place and size than they were written in.
 */

import { changeTextBoxes } from './text-box-type.ts';

interface TextBox {
  _uiManager: { viewParameters: { realScale: number } };
  parent: { viewport: { userUnit: number } } | null;
}

/** Has to be called before the first page is there. */
export function placeTextBoxesByUnits(): void {
  changeTextBoxes<TextBox>((prototype) =>
    Object.defineProperty(prototype, 'parentScale', {
      configurable: true,
      get(this: TextBox) {
        return this._uiManager.viewParameters.realScale * (this.parent?.viewport.userUnit ?? 1);
      },
    }),
  );
}
