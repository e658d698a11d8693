/** What the views need for XFA forms, loaded with the first document that has one. */

type Layer = typeof import('./xfa-layer.ts');

let layer: Layer | undefined;

export async function loadXfaLayer(): Promise<void> {
  layer ??= await import('./xfa-layer.ts');
}

/** Call it whenever the engine has drawn a page into the element. */
export const restoreXfaLayer: Layer['restoreXfaLayer'] = (...drawn) => layer?.restoreXfaLayer(...drawn);
