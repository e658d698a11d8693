/** Asks for a picture and lets the person place it on a page. */

import { centeredRect } from '../../pdf/drawing/page-placement.ts';
import { forPointer } from '../../ui/taps.ts';
import { isFrame, type PlacePick, setPlacementMode } from '../../viewer/placing/placement-mode.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import { selectPlacedImage } from '../edit-tool-store.ts';
import { drawUprightImage, embedUprightImage } from './upright-image.ts';

/** Points. */
const WIDEST = 240;
/** 150 pixels per inch. */
const POINTS_PER_PIXEL = 72 / 150;

interface InsertedImage {
  pick: PlacePick;
  file: File;
}

/** `onDrawn` is given the rectangle on the page. */
const writeImage = lastingEdit(
  'insertedImage',
  (documentId, { pick, file }: InsertedImage, onDrawn?: (target: readonly number[]) => void) =>
    editDocument(documentId, 'Bild einfügen', async (doc) => {
      const page = doc.getPage(pick.page - 1);
      const image = await embedUprightImage(doc, await readFileBytes(file));
      const width = Math.min(WIDEST, image.width * POINTS_PER_PIXEL);
      const target = isFrame(pick)
        ? pick.rect
        : centeredRect(page, pick.start, width, (width * image.height) / image.width);
      drawUprightImage(page, image, target);
      onDrawn?.(target);
    }),
);

export async function insertImage(documentId: string): Promise<void> {
  const [picked] = await pickFiles({ multiple: false, kinds: ['image'] });
  if (!picked) return;
  setPlacementMode(documentId, {
    mode: 'drag',
    fitsClick: true,
    preview: 'rect',
    hint: forPointer(
      'Klicken oder einen Rahmen aufziehen, um das Bild zu setzen.',
      'Auf die Stelle tippen, an der das Bild stehen soll.',
    ),
    onPlace: async (pick) => {
      let target: readonly number[] = pick.rect;
      const isDone = await writeImage(documentId, { pick, file: picked.file }, (drawn) => {
        target = drawn;
      });
      if (isDone) selectPlacedImage(documentId, pick.page, target);
    },
  });
}
