/** The signature that is being drawn. After a crash its dialog opens again with it. */

import { documentStore } from '../../workspace/documents/document-store.ts';
import { noteDraftsIn, registerDraftEditor } from '../../workspace/documents/open-drafts.ts';
import { createToolState } from '../../workspace/documents/tool-state.ts';
import type { SignatureKind } from './saved-signatures.ts';

interface SignatureDraft {
  kind: SignatureKind;
  /** The whole pad as a PNG. */
  drawn: string;
}

export const signatureDraftStore = createToolState<SignatureDraft>('sign');

const drop = (documentId: string) => signatureDraftStore.setState({ [documentId]: undefined });

export function draftSignature(documentId: string, draft: SignatureDraft | undefined): void {
  signatureDraftStore.setState({ [documentId]: draft });
}

noteDraftsIn(signatureDraftStore);

registerDraftEditor({
  name: 'signature',
  record: (documentId) => signatureDraftStore.getState()[documentId],
  reopen: (documentId, draft) => {
    documentStore.getState().patch(documentId, { tool: 'sign' });
    draftSignature(documentId, draft as SignatureDraft);
  },
  isTyping: (documentId) => signatureDraftStore.getState()[documentId] !== undefined,
  // It is no part of the document before it is finished and placed: whoever saves meanwhile draws on.
  write: async (documentId, typingGoesOn) => {
    if (!typingGoesOn) drop(documentId);
    return true;
  },
  discard: drop,
});
