/** Shows the open text editors on the pages of a document, whatever tool is open. */

import { useEffect } from 'react';
import { createPortal } from 'react-dom';
import { overlayRoot } from '../../viewer/overlays/overlay-root.ts';
import { isCatchingKeys } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { getViewer } from '../../viewer/registry.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { CommentBox } from '../comment-box/comment-box.tsx';
import { commentDraftStore } from '../comment-box/comment-draft.ts';
import { lineEditStore } from '../line-editor/line-edit.ts';
import { LineEditor } from '../line-editor/line-editor.tsx';
import { keptTextStore, reopenKeptText } from './kept-texts.ts';
import './open-text.ts';
import { PlacementEditor } from '../placement/placement-editor.tsx';
import { textPlacementStore } from '../placement/text-placement.ts';

/** Milliseconds; a click on the next place takes less from press to release. */
const TURN_MS = 200;

export function TextEditors({ documentId, viewId }: ViewPartProps) {
  const doc = documentStore(({ docs }) => docs.find(({ id }) => id === documentId));
  const isFree = textPlacementStore(({ open }) => !open);
  const isLineFree = lineEditStore(({ edit }) => !edit);
  const isCommentFree = commentDraftStore(({ draft }) => !draft);
  const isKept = keptTextStore(({ kept }) => kept.some((text) => text.documentId === documentId));
  useEffect(() => {
    if (!(isFree && isLineFree && isCommentFree && isKept)) return;
    // Not between two entries: the box would take what is typed for the next one.
    const timer = setInterval(() => isCatchingKeys() || reopenKeptText(documentId), TURN_MS);
    return () => clearInterval(timer);
  }, [isFree, isLineFree, isCommentFree, isKept, documentId]);

  const viewer = getViewer(viewId);
  if (!viewer || !doc) return null;
  return createPortal(
    <>
      <LineEditor doc={doc} />
      <PlacementEditor doc={doc} />
      <CommentBox doc={doc} />
    </>,
    overlayRoot(viewer.container),
  );
}
