/** What the views need for XFA forms, loaded with the first document that has one. */

import { MissingPartError } from '../pdf-error.ts';

type Layer = typeof import('./xfa-layer.ts');

let layer: Layer | undefined;

export async function loadXfaLayer(): Promise<void> {
  layer ??= await import('./xfa-layer.ts').catch((cause) => Promise.reject(new MissingPartError({ cause })));
}

/** Call it whenever the engine has drawn a page into the element. */
export const restoreXfaLayer: Layer['restoreXfaLayer'] = (...drawn) => layer?.restoreXfaLayer(...drawn);
