/** Office programs keep a picture whole and say beside it what was cut off and how it was turned. */

import type { PictureView } from '../flow-document.ts';
import { below, child } from './office-package.ts';

const QUARTER_TURN = 90 * 60_000;

/** "25%", "16384f" of 65536, or a plain number out of `whole`. */
function readShare(text: string | null, whole: number): number {
  const value = Number.parseFloat(text ?? '') || 0;
  if (text?.endsWith('%')) return value / 100;
  return value / (text?.endsWith('f') ? 65_536 : whole);
}

/** `element` is the one that refers to the picture's file. Nothing for a picture that shows as it is. */
export function pictureView(element: Element): { view?: PictureView } {
  const source = child(element.parentElement, 'a:srcRect');
  const cut = (['left', 'top', 'right', 'bottom'] as const).map((side) =>
    source
      ? readShare(source.getAttribute(side[0]), 100_000)
      : readShare(element.localName === 'imagedata' ? element.getAttribute(`crop${side}`) : null, 1),
  ) as PictureView['cut'];
  const angle = Number(below(element.parentElement?.parentElement, 'a:xfrm')?.getAttribute('rot')) || 0;
  const turns = ((Math.round(angle / QUARTER_TURN) % 4) + 4) % 4;
  return turns || cut.some((one) => one !== 0) ? { view: { cut, turns } } : {};
}
