/** A marking that gets another colour stays as pale as it was. The engine would make it fully strong. */

import { AnnotationEditorUIManager, AnnotationEditorParamsType as Param } from 'pdfjs-dist';

/** The engine's class of markings. */
interface Marker {
  opacity: number;
  _updateColorAndOpacity: (color: string, opacity: number, type: number) => void;
}

const { prototype } = AnnotationEditorUIManager;
const { updateParams } = prototype;

function keepOpacityOf(marker: Marker): void {
  if (Object.hasOwn(marker, '_updateColorAndOpacity')) return;
  const { _updateColorAndOpacity } = marker;
  marker._updateColorAndOpacity = function (this: Marker, color, _, type) {
    _updateColorAndOpacity.call(this, color, this.opacity, type);
  };
}

export function keepOpacityOfMarkings(): void {
  prototype.updateParams = function (this: AnnotationEditorUIManager, type, value) {
    // The class shows itself only in what is selected.
    const selected = this.firstSelectedEditor;
    if (type === Param.HIGHLIGHT_COLOR && selected?.editorType === 'highlight')
      keepOpacityOf(Object.getPrototypeOf(selected));
    updateParams.call(this, type, value);
  };
}
