/** Signs an open document: at once, or after the person has shown where the stamp goes. */

import { notify } from '../../ui/notify.ts';
import { forPointer } from '../../ui/taps.ts';
import { setPlacementMode } from '../../viewer/placing/placement-mode.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { GivenUpError } from '../../workspace/documents/document-task.ts';
import { waitForServer } from '../../workspace/documents/server-wait.ts';
import { signDocument } from '../../workspace/documents/sign-document.ts';
import { onSignatureLine } from '../signature-line.ts';
import { type SignOptions, signPdf } from './sign-pdf.ts';
import { stampBox } from './stamp-box.ts';

/** A key of its own signs at once; a service may keep the person waiting. */
function waitForSignature(documentId: string, bytes: Uint8Array, options: SignOptions): Promise<Uint8Array> {
  const { identity } = options;
  if (!identity.sign) return signPdf(bytes, options);
  const name = getDocument(documentId)?.name;
  return waitForServer(documentId, 'Der Signaturdienst signiert', (signal) =>
    signPdf(bytes, { ...options, identity: { ...identity, sign: (data) => identity.sign(data, signal) } }),
  ).catch((error) => {
    // Whoever closes the document meanwhile would else take the saved file for the signed one.
    if (error instanceof GivenUpError) notify.info(`${name} ist nicht signiert.`);
    throw error;
  });
}

async function signBytes(documentId: string, bytes: Uint8Array, options: SignOptions): Promise<Uint8Array> {
  const lost: string[] = [];
  const signed = await waitForSignature(documentId, bytes, { ...options, note: (text) => lost.push(text) });
  for (const sentence of lost) notify.info(sentence);
  return signed;
}

export function signWith(documentId: string, options: SignOptions): Promise<true | undefined> {
  return signDocument(documentId, (bytes) => signBytes(documentId, bytes, options));
}

/** The signer, with its PIN and one-time password, lives in the request alone: ending that drops them. */
export function placeStampAndSign(documentId: string, options: SignOptions): void {
  setPlacementMode(documentId, {
    mode: 'drag',
    fitsClick: true,
    preview: 'rect',
    hint: forPointer(
      'Den Bereich für den Signaturstempel aufziehen oder klicken.',
      'Auf die Stelle für den Signaturstempel tippen.',
    ),
    async onPlace(asked) {
      const record = getDocument(documentId);
      const { pick, told } = await onSignatureLine(record, asked);
      const isSigned = await signDocument(documentId, async (bytes) => {
        const rect = stampBox(pick, await record!.proxy.getPage(pick.page));
        return signBytes(documentId, bytes, { ...options, place: { page: pick.page - 1, rect } });
      });
      if (isSigned && told) notify.info(told);
    },
  });
}
