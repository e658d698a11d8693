/** Tick boxes that lie on an Excel sheet. They belong to the cell below them: many lists have one in every row. */

import { joinRunText } from '../flow-runs.ts';
import { drawnParagraphs } from '../package/diagram-texts.ts';
import { allBelow, attribute, below, child, type OfficePackage } from '../package/office-package.ts';

export interface SheetTick {
  row: number;
  column: number;
  /** The box, ticked or not, with its own words. */
  text: string;
}

/** Of a row that nobody has drawn higher, in the drawing's units. */
const USUAL_HEIGHT = 190_500;

const numberIn = (place: Element | undefined, name: 'xdr:row' | 'xdr:rowOff' | 'xdr:col') =>
  Number(child(place, name)?.textContent) || 0;

const heightAt = (place: Element | undefined) =>
  numberIn(place, 'xdr:row') + Math.min(0.99, numberIn(place, 'xdr:rowOff') / USUAL_HEIGHT);

/** `ids` are those of the shapes whose words are read here. */
export function readTicks(
  opened: OfficePackage,
  path: string,
  sheet: Element,
  drawing: Element | undefined,
): { ticks: SheetTick[]; ids: Set<string> } {
  const ticks: SheetTick[] = [];
  const ids = new Set<string>();
  const targets = opened.relationships(path);
  const shapes = new Map(allBelow(drawing, 'xdr:sp').map((one) => [below(one, 'xdr:cNvPr')?.getAttribute('id'), one]));
  for (const control of allBelow(sheet, 's:control')) {
    const id = control.getAttribute('shapeId') ?? '';
    const properties = opened.part(targets.get(attribute(control, 'r:id') ?? '')?.target ?? '');
    const kind = properties?.getAttribute('objectType') ?? '';
    if (ids.has(id)) continue;
    if (/^(Drop|List|EditBox)$/.test(kind)) opened.gaps.note('Formularfeld', 'nicht umgewandelt');
    const shape = shapes.get(id);
    if (!shape || !/^(CheckBox|Radio)$/.test(kind)) continue;
    ids.add(id);
    const anchor = shape.parentElement ?? undefined;
    const start = child(anchor, 'xdr:from');
    // A box is a little higher than a row and so begins and ends in those around its own.
    const row = Math.floor((heightAt(start) + heightAt(child(anchor, 'xdr:to') ?? start)) / 2);
    const words = allBelow(shape, 'xdr:txBody').flatMap(drawnParagraphs).map(joinRunText).join(' ').trim();
    const sign = properties?.getAttribute('checked') === 'Checked' ? '☒' : '☐';
    ticks.push({ row, column: numberIn(start, 'xdr:col'), text: `${sign} ${words}`.trim() });
  }
  return { ticks, ids };
}
