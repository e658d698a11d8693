/** The engine keeps its editor for text boxes to itself and only shows it to those who manage all editors. */

import { AnnotationEditorUIManager } from 'pdfjs-dist';

/** `change` gets the prototype of all text boxes once. Has to be called before the first page is there. */
export function changeTextBoxes<TextBox>(change: (prototype: TextBox) => void): void {
  const manager = AnnotationEditorUIManager.prototype;
  const { registerEditorTypes } = manager;
  let isChanged = false;
  manager.registerEditorTypes = function register(this: AnnotationEditorUIManager, types: { _type: string }[]) {
    const textBox = types.find(({ _type }) => _type === 'freetext') as unknown as { prototype: TextBox };
    if (!isChanged) change(textBox.prototype);
    isChanged = true;
    registerEditorTypes.call(this, types);
  };
}
