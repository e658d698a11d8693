/**
 * The engine's text boxes ignore that a large page may count in units of several points: there, they would be saved in
 * another place and size than they were written in.
 */

import { AnnotationEditorUIManager } from 'pdfjs-dist';

interface TextBox {
  _uiManager: { viewParameters: { realScale: number } };
  parent: { viewport: { userUnit: number } } | null;
}

/** Has to be called before the first page is there. */
export function placeTextBoxesByUnits(): void {
  const { prototype } = AnnotationEditorUIManager;
  const { registerEditorTypes } = prototype;
  prototype.registerEditorTypes = function register(this: AnnotationEditorUIManager, types: { _type: string }[]) {
    const textBox = types.find(({ _type }) => _type === 'freetext') as unknown as { prototype: TextBox };
    Object.defineProperty(textBox.prototype, 'parentScale', {
      configurable: true,
      get(this: TextBox) {
        return this._uiManager.viewParameters.realScale * (this.parent?.viewport.userUnit ?? 1);
      },
    });
    registerEditorTypes.call(this, types);
  };
}
