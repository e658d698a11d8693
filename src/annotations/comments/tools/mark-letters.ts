/**
 * The engine's marker colours where the selectable text stands, which is set in a stand-in font: beside the page's own
 * letters by some points. Here it gets the place of those. They are measured while one selects. Where that takes longer, as
 * on scans, whose picture is unpacked for it, nobody waits for some points.
 */

import { AnnotationEditorUIManager } from 'pdfjs-dist';
import type { Quad } from '../../../pdf/geometry/quad.ts';
import { boundingRect } from '../../../pdf/geometry/rect.ts';
import { getViewer, pageViewAround, viewerAround } from '../../../viewer/registry.ts';
import { measuredLetters, measureLetters } from '../../../viewer/selection/letter-places.ts';
import { quadsOnLetters } from '../../../viewer/selection/letter-quads.ts';
import { lettersIn } from '../../../viewer/selection/selected-items.ts';
import { countEngineMark } from '../../../viewer/selection/selection-action.ts';
import { selectedTexts } from '../../../viewer/selection/selection-quads.ts';
import { pointsOf } from '../../appearances/annotation-entries.ts';
import { closeGaps } from './close-gaps.ts';

const { prototype } = AnnotationEditorUIManager;
const { getSelectionBoxes, highlightSelection } = prototype;

/** Points. */
const STRAIGHT = 0.01;

const isUpright = ([x1, y1, x2, y2]: Quad) => Math.abs(x1 - x2) < STRAIGHT || Math.abs(y1 - y2) < STRAIGHT;

/** As shares of the page. None where the letters can't be told or stand askew: the engine knows upright boxes alone. */
function boxesOnLetters(layer: Element) {
  const page = pageViewAround(viewerAround(layer), layer);
  const items = measuredLetters(layer);
  const letters = items && lettersIn([...selectedTexts(getSelection()!.getRangeAt(0))]);
  const quads = letters ? quadsOnLetters(letters, items) : [];
  if (!page || quads.length === 0 || !quads.every(isUpright)) return null;
  const [left, bottom, right, top] = page.viewport.viewBox;
  const [width, height] = [right - left, top - bottom];
  return quads.map((quad) => {
    const [x1, y1, x2, y2] = boundingRect(pointsOf(quad));
    return { x: (x1 - left) / width, y: (top - y2) / height, width: (x2 - x1) / width, height: (y2 - y1) / height };
  });
}

/** For as long as the marker is in hand. */
export function measureWhileMarking(documentId: string, signal: AbortSignal): void {
  const entry = getViewer(documentId);
  if (!entry) return;
  const begin = ({ target }: Event) => void measureLetters(pageViewAround(entry, target as Element));
  const beginAtCaret = () =>
    void measureLetters(pageViewAround(entry, getSelection()?.anchorNode?.parentElement ?? null));
  const options = { signal, capture: true };
  entry.container.addEventListener('pointerdown', begin, options);
  window.addEventListener('keydown', beginAtCaret, options);
}

export function markLetters(): void {
  prototype.highlightSelection = function (this: AnnotationEditorUIManager, ...how) {
    const hadSelection = !getSelection()?.isCollapsed;
    highlightSelection.apply(this, how);
    if (hadSelection && getSelection()?.isCollapsed) countEngineMark();
  };
  prototype.getSelectionBoxes = function (this: AnnotationEditorUIManager, textLayer) {
    const boxes = getSelectionBoxes.call(this, textLayer);
    return boxes && (boxesOnLetters(textLayer as Element) ?? closeGaps(boxes));
  };
}
