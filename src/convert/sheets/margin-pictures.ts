/** Pictures that Excel prints above or below each page: the logo of a letterhead. */

import type { FlowImage } from '../flow-document.ts';
import { allBelow, attribute, below, child, type OfficePackage } from '../package/office-package.ts';

/** Their shapes are called "LH" to "RF" by side, with "FIRST" behind it on a first page of its own. */
const PLACE = /^[LCR]([HF])(FIRST)?$/;

export function marginPictures(
  opened: OfficePackage,
  path: string,
  sheet: Element,
): { above: FlowImage[]; below: FlowImage[] } {
  const found = { above: [] as FlowImage[], below: [] as FlowImage[] };
  const id = attribute(child(sheet, 's:legacyDrawingHF'), 'r:id');
  if (id === undefined) return found;
  const isFirst = /^(1|true)$/.test(child(sheet, 's:headerFooter')?.getAttribute('differentFirst') ?? '');
  const drawing = opened.relationships(path).get(id)?.target ?? '';
  const targets = opened.relationships(drawing);
  for (const shape of allBelow(opened.needed(drawing, 'Bild der Kopfzeile'), 'v:shape')) {
    const [, side, first] = PLACE.exec(shape.getAttribute('id') ?? '') ?? [];
    const source = targets.get(below(shape, 'v:imagedata')?.getAttribute('o:relid') ?? '');
    if (!side || !!first !== isFirst || !source) continue;
    const picture = opened.picture(source.target);
    if (!picture) continue;
    const width = Number(/(?:^|;)\s*width:([\d.]+)pt/.exec(shape.getAttribute('style') ?? '')?.[1]);
    found[side === 'H' ? 'above' : 'below'].push({ kind: 'image', ...picture, ...(width > 0 && { width }) });
  }
  return found;
}
