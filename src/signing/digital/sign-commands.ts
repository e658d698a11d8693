/** Signs an open document: at once, or after the person has shown where the stamp goes. */

import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { type PlacePick, setPlacementMode } from '../../viewer/placing/placement-mode.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { signDocument } from '../../workspace/documents/sign-document.ts';
import { type SignOptions, signPdf } from './sign-pdf.ts';

const DEFAULT_STAMP_SIZE = [200, 64];
const MIN_STAMP_SIZE = [60, 24];

export function signWith(documentId: string, options: SignOptions): Promise<true | undefined> {
  return signDocument(documentId, (bytes) => signPdf(bytes, options));
}

/** The page as the rendering engine tells it: its visible box, and how it is turned. */
interface ShownPage {
  view: readonly number[];
  rotate: number;
}

/** The dragged box if it is large enough as seen; else the usual one below and right of the press, kept on the page. */
export function stampBox({ rect, start, click }: Pick<PlacePick, 'rect' | 'start' | 'click'>, page: ShownPage): Rect {
  const inPageSpace = (size: number[]) => (page.rotate % 180 === 90 ? size.toReversed() : size);
  const [minWidth, minHeight] = inPageSpace(MIN_STAMP_SIZE);
  if (!click && rect[2] - rect[0] >= minWidth && rect[3] - rect[1] >= minHeight) return rect;
  const size = inPageSpace(DEFAULT_STAMP_SIZE);
  const reachesBack = [page.rotate >= 180, page.rotate === 0 || page.rotate === 270];
  const view = normalizeRect(page.view);
  const [x, y] = [0, 1].map((axis) => {
    const wanted = start[axis] - (reachesBack[axis] ? size[axis] : 0);
    return Math.max(view[axis], Math.min(wanted, view[axis + 2] - size[axis]));
  });
  return [x, y, x + size[0], y + size[1]];
}

/** The signer, with its PIN and one-time password, lives in the request alone: ending that drops them. */
export function placeStampAndSign(documentId: string, options: SignOptions): void {
  setPlacementMode(documentId, {
    mode: 'drag',
    preview: 'rect',
    hint: 'Den Bereich für den Signaturstempel aufziehen oder klicken.',
    async onPlace(pick) {
      const proxy = getDocument(documentId)?.proxy;
      await signDocument(documentId, async (bytes) => {
        const rect = stampBox(pick, await proxy!.getPage(pick.page));
        return signPdf(bytes, { ...options, place: { page: pick.page - 1, rect } });
      });
    },
  });
}
