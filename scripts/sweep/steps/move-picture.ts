/** Moves a picture, then deletes it. MuPDF must find it at the new place, then nowhere, and all else as it was. */

import { reframeImage, removeImage } from '../../../src/editing/images/image-edits.ts';
import { listPageImages } from '../../../src/pdf/content/image-placements.ts';
import { loadPdf, modifyPdf } from '../../../src/pdf/document.ts';
import { transformPoint, translateMatrix } from '../../../src/pdf/geometry/matrix.ts';
import { boundingRect, growRect } from '../../../src/pdf/geometry/rect.ts';
import { changesBeside, type DrawnPage, drawnPage } from '../../judges/drawn-page.ts';
import { expectQpdfAccepts } from '../../judges/pdf-judges.ts';
import { NotApplicable, type SweepStep } from '../step.ts';

const PAGES_TO_TRY = 3;
/**
 * In page coordinates y grows upwards, so the negative value moves the picture down. The two make
 * a shift with a length of exactly 13.
 */
const [RIGHT, UP] = [12, -5];

type Picture = DrawnPage['pictures'][number];

/**
 * An image fills the unit square before its matrix is applied, so its four corners give the place
 * on the page, also when it is turned. The margin of 2 takes in the softened pixels at the edges.
 */
const rectOf = ({ matrix }: Picture) =>
  growRect(boundingRect([0, 1].flatMap((x) => [0, 1].map((y) => transformPoint(matrix, [x, y])))), 2);
/**
 * Measures only the shift between two matrices, from their last two numbers.
 */
const distance = ({ matrix: a }: Picture, { matrix: b }: Picture) => Math.hypot(a[4] - b[4], a[5] - b[5]);

export const movePictureStep: SweepStep = {
  name: 'edit: move a picture',
  endings: ['pdf'],
  share: 0.1,
  async run({ bytes }) {
    const document = await loadPdf(bytes);
    const pages = document.getPageIndices().slice(0, PAGES_TO_TRY);
    const [found] = pages.flatMap((pageIndex) =>
      listPageImages(document, pageIndex).map((image) => ({ pageIndex, image })),
    );
    if (!found) throw new NotApplicable('no picture');
    const { pageIndex, image } = found;
    // MuPDF's pages count from 1, the program's from 0. A page that can't be drawn becomes
    // undefined and ends as not applicable instead of as an error.
    const before = await drawnPage(bytes, pageIndex + 1).catch(() => undefined);
    // The size serves to recognise the picture: [640, 480] is compared as "640×480".
    if (!before?.pictures.some(({ pixels }) => pixels === image.pixels.join('×'))) {
      throw new NotApplicable('MuPDF doesn’t draw the picture');
    }

    const frame = translateMatrix(image.frame, RIGHT, UP);
    // The position `image.op` was found in these very bytes, so this edit and the later deletion
    // both start from `bytes` and not from an edited copy, where it might no longer fit.
    const moved = await modifyPdf(bytes, (doc) => reframeImage(doc, pageIndex, image.op, frame));
    await expectQpdfAccepts(moved, { original: bytes });
    const after = await drawnPage(moved, pageIndex + 1);
    if (after.pictures.length !== before.pictures.length) throw new Error('the number of pictures changed');
    // Pairs the pictures by their order of drawing, which is why their number must have been
    // compared before.
    const pairs = before.pictures.map((picture, index) => [picture, after.pictures[index]]);
    const changed = pairs.filter(([a, b]) => distance(a, b) > 0.01);
    if (changed.length !== 1) throw new Error(`${changed.length} pictures moved`);
    const [[from, to]] = changed;
    // The length of the shift may lie between 12.5 and 13.5.
    if (Math.abs(distance(from, to) - Math.hypot(RIGHT, UP)) > 0.5) throw new Error('the picture went elsewhere');
    if (JSON.stringify(after.glyphs) !== JSON.stringify(before.glyphs)) throw new Error('the text changed');
    // Both places are left out: the old one, where the background appears, and the new one, which
    // the picture now covers.
    const beside = changesBeside(before, after, [rectOf(from), rectOf(to)]);
    if (beside > 0) throw new Error(`${beside} pixels changed beside the picture`);

    // The picture is deleted from the original, not from the moved copy, so only its old place may
    // change.
    const deleted = await drawnPage(
      await modifyPdf(bytes, (doc) => removeImage(doc, pageIndex, image.op)),
      pageIndex + 1,
    );
    if (deleted.pictures.length !== before.pictures.length - 1) throw new Error('the deleted picture is still drawn');
    if (changesBeside(before, deleted, [rectOf(from)]) > 0)
      throw new Error('deleting changed the page beside the picture');
  },
};
