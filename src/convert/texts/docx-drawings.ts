/** Finds what is drawn beside the text of a Word file: pictures, text boxes, large letters, diagrams and charts. */

import type { FlowImage } from '../flow-document.ts';
import { attribute, child, children, isNamed, type OfficePackage } from '../package/office-package.ts';
import { pictureView } from '../package/picture-view.ts';
import { endsPage } from './page-ends.ts';

type Relationships = ReturnType<OfficePackage['relationships']>;

const EMU_PER_POINT = 12700;

export interface Drawings {
  images: FlowImage[];
  /** The contents of text boxes. */
  boxes: Element[];
  /** Drawn letters, such as "ENTWURF" across each page. */
  letters: string[];
  /** Around diagrams, of which only the texts are read. */
  diagrams: Element[];
  /** Around charts, of which the numbers are read. */
  charts: Element[];
}

export const noDrawings = (): Drawings => ({ images: [], boxes: [], letters: [], diagrams: [], charts: [] });

/** For table cells, which no page can end in. */
export const joinDrawings = (pages: readonly Drawings[]): Drawings => ({
  images: pages.flatMap(({ images }) => images),
  boxes: pages.flatMap(({ boxes }) => boxes),
  letters: pages.flatMap(({ letters }) => letters),
  diagrams: pages.flatMap(({ diagrams }) => diagrams),
  charts: pages.flatMap(({ charts }) => charts),
});

/**
 * Adds the pictures and text boxes below an element to those `found`, which begin anew where a page ends in the text. What is
 * drawn twice for older programs is read once.
 */
export function readDrawings(
  opened: OfficePackage,
  relationships: Relationships,
  element: Element,
  found: Drawings[],
): void {
  const pictureOf = (inner: Element, name: 'r:embed' | 'r:id') =>
    readPicture(opened, relationships, inner, attribute(inner, name));
  for (const inner of element.children) {
    if (isNamed(inner, 'w:del') || isNamed(inner, 'w:moveFrom')) continue;
    if (/^(1|true)$/.test(child(inner, 'wp:docPr')?.getAttribute('hidden') ?? '')) continue;
    const { images, boxes, letters, diagrams, charts } = found.at(-1)!;
    if (endsPage(inner)) found.push(noDrawings());
    else if (isNamed(inner, 'w:txbxContent')) boxes.push(inner);
    else if (isNamed(inner, 'v:textpath')) letters.push(inner.getAttribute('string') ?? '');
    else if (isNamed(inner, 'dgm:relIds')) diagrams.push(element);
    else if (isNamed(inner, 'c:chart')) charts.push(element);
    else if (isNamed(inner, 'mc:AlternateContent')) {
      const count = () => Object.values(found.at(-1)!).reduce((sum, { length }) => sum + length, 0);
      const before = count();
      for (const choice of children(inner, 'mc:Choice')) readDrawings(opened, relationships, choice, found);
      const fallback = child(inner, 'mc:Fallback');
      if (fallback && before === count()) readDrawings(opened, relationships, fallback, found);
    } else if (isNamed(inner, 'a:blip')) images.push(...pictureOf(inner, 'r:embed'));
    else if (isNamed(inner, 'v:imagedata')) images.push(...pictureOf(inner, 'r:id'));
    else if (inner.firstElementChild && !isNamed(inner, 'w:tbl')) readDrawings(opened, relationships, inner, found);
  }
}

function readPicture(
  opened: OfficePackage,
  relationships: Relationships,
  element: Element,
  id: string | undefined,
): FlowImage[] {
  if (id === undefined && attribute(element, 'r:link')) opened.gaps.note('Bild', 'nicht in der Datei enthalten');
  const source = relationships.get(id ?? '');
  const picture = source && opened.picture(source.target);
  if (!picture) return [];
  let frame: Element | null = element;
  while (frame && !isNamed(frame, 'wp:inline') && !isNamed(frame, 'wp:anchor')) frame = frame.parentElement;
  const properties = child(frame, 'wp:docPr');
  const alt = properties?.getAttribute('descr') || properties?.getAttribute('title') || undefined;
  const seen = pictureView(element);
  // The size is that before turning.
  const side = (seen.view?.turns ?? 0) % 2 ? 'cy' : 'cx';
  const width = Number(child(frame, 'wp:extent')?.getAttribute(side)) / EMU_PER_POINT;
  return [{ kind: 'image', ...picture, ...seen, alt, ...(width > 0 && { width }) }];
}
