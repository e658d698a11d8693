/**
 * How thick strokes look. The engine's pen goes by the zoom of the first document that was opened, and ignores that a
 * large page may count in units of several points: strokes would look thicker or thinner than they are saved.
 */

interface Manager {
  viewParameters: { realScale: number };
}

interface PageLayer {
  viewport: { userUnit: number };
}

export interface ScaledPen {
  /** Of what is drawn next. Each drawing gets a copy. */
  _defaultDrawingOptions: { _viewParameters: { realScale: number } };
  /** Takes up a drawing that is in the document already. */
  deserialize: (data: object, layer: PageLayer, manager: Manager) => Promise<unknown>;
}

/** Has to be called before each drawing. */
export function scaleStrokes({ _defaultDrawingOptions: options }: ScaledPen, layer: PageLayer, manager: Manager): void {
  options._viewParameters = {
    get realScale() {
      return manager.viewParameters.realScale * layer.viewport.userUnit;
    },
  };
}

export function scaleStrokesInDocument(pen: ScaledPen): void {
  const { deserialize } = pen;
  pen.deserialize = function (data, layer, manager) {
    scaleStrokes(this, layer, manager);
    return deserialize.call(this, data, layer, manager);
  };
}
