/** What the tools that place something ask of the pointer, and what they write when it has answered. */

import { hexToRgb } from '../../../pdf/geometry/colors.ts';
import type { PlacementMode, PlacePick } from '../../../viewer/placing/placement-mode.ts';
import { doBehindSteps } from '../../../viewer/undo-commands.ts';
import { lastingEdit } from '../../../workspace/documents/lasting-edit.ts';
import { currentAuthor } from '../../../workspace/settings/settings.ts';
import { paleColor } from '../../appearances/shapes.ts';
import { addLineAnnotation, addShapeAnnotation, addStickyNote, NOTE_COLOR } from '../../builders/add-annotations.ts';
import { addStampAnnotation } from '../../builders/stamps.ts';
import { editComments } from '../comment-commands.ts';
import type { CommentToolValues } from './comment-tool-store.ts';
import { commentTool } from './comment-tools.ts';

/**
 * Only the settings that a placed comment can need. They travel with the pick, so that it can be
 * written later without asking the tool store.
 */
export type PlacingValues = Pick<CommentToolValues, 'tool' | 'pen' | 'width' | 'stamp' | 'fill' | 'opacity'>;

/**
 * A line or an arrow takes `start` and `end`, which keep the direction of the drag; a rectangle or
 * an ellipse takes the `rect`. Picks count pages from 1 and the builders from 0, so page 1 becomes
 * index 0. `fill` becomes a pale tone of the pen colour, or undefined for an outline alone.
 */
function drawDragged(documentId: string, { tool, pen, width, fill, opacity }: PlacingValues, pick: PlacePick) {
  const color = hexToRgb(pen);
  const style = { color, opacity, width: Number(width), author: currentAuthor() };
  return editComments(documentId, commentTool(tool).label, (doc) =>
    tool === 'line' || tool === 'arrow'
      ? addLineAnnotation(doc, pick.page - 1, pick.start, pick.end, { ...style, arrow: tool === 'arrow' })
      : addShapeAnnotation(doc, pick.page - 1, pick.rect, tool === 'rect' ? 'square' : 'circle', {
          ...style,
          fill: fill ? paleColor(color) : undefined,
        }),
  );
}

/**
 * Uses only the point where the pointer went down, not the rectangle.
 */
function placeStamp(documentId: string, stamp: PlacingValues['stamp'], { page, start }: PlacePick) {
  return editComments(documentId, 'Stempel', (doc) =>
    addStampAnnotation(doc, page - 1, start, stamp, { author: currentAuthor() }),
  );
}

/**
 * Plain data without functions or references to the document, so that a draft can be copied and
 * written again into another opening of the file.
 */
interface PlacedComment {
  values: PlacingValues;
  pick: PlacePick;
}

/**
 * The values decide here which builder runs, so a reopened draft takes the same path as a fresh
 * one. It needs no more than the document's id and the data above.
 */
const writePlaced = lastingEdit('placedComment', (documentId, { values, pick }: PlacedComment) =>
  values.tool === 'stamp' ? placeStamp(documentId, values.stamp, pick) : drawDragged(documentId, values, pick),
);

const place = (documentId: string, placed: PlacedComment) =>
  doBehindSteps(documentId, () => writePlaced(documentId, placed));

/**
 * Notes do not pass through `writePlaced`, because their text is still missing when the pointer
 * answers. The caller comes back with the pick and the text. The colour is fixed and does not
 * follow the pen.
 */
export function placeNote(documentId: string, { page, start }: PlacePick, contents: string) {
  const style = { color: NOTE_COLOR, contents, author: currentAuthor() };
  return editComments(documentId, 'Notiz', (doc) => addStickyNote(doc, page - 1, start, style));
}

/** Null for the tools that place nothing. A note first needs its text, which `askForNote` sees to. */
export function commentPlacement(
  documentId: string,
  values: PlacingValues,
  askForNote: (pick: PlacePick) => void,
): PlacementMode | null {
  // The modes below hold on to `values`: a comment is written with the settings its mode was made
  // with. When the settings change, a new mode has to be made.
  const { tool, pen } = values;
  switch (tool) {
    case 'rect':
    case 'ellipse':
    case 'line':
    case 'arrow':
      return {
        mode: 'drag',
        sticky: true,
        preview: tool,
        color: pen,
        // A click without a drag spans no shape, so it writes nothing.
        onPlace: (pick) => {
          if (!pick.click) void place(documentId, { values, pick });
        },
      };
    // Only passes the pick on; nothing is written to the document yet.
    case 'note':
      return { mode: 'click', sticky: true, opensText: true, onPlace: askForNote };
    case 'stamp':
      return { mode: 'click', sticky: true, onPlace: (pick) => void place(documentId, { values, pick }) };
    // Selecting, marking text, text boxes and drawing are not handled by placing.
    default:
      return null;
  }
}
