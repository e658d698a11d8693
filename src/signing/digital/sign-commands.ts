/** Signs an open document: at once, or after the person has shown where the stamp goes. */

import { setPlacementMode } from '../../viewer/placing/placement-mode.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { signDocument } from '../../workspace/documents/sign-document.ts';
import { type SignOptions, signPdf } from './sign-pdf.ts';
import { stampBox } from './stamp-box.ts';

export function signWith(documentId: string, options: SignOptions): Promise<true | undefined> {
  return signDocument(documentId, (bytes) => signPdf(bytes, options));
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
