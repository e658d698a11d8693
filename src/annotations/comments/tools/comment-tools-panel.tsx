/** "Kommentieren": the tools, their settings, change suggestions and the review round. */

import { useCallback } from 'react';
import { textLoss } from '../../../ui/close-after-asking.ts';
import { FormDialog } from '../../../ui/controls/form-dialog.tsx';
import { Hint } from '../../../ui/controls/hint.tsx';
import { PanelSection } from '../../../ui/controls/panel-section.tsx';
import { TextAreaField } from '../../../ui/controls/text-area.tsx';
import { ToolTiles } from '../../../ui/controls/tool-tiles.tsx';
import { OnlyFields } from '../../../viewer/only-fields.tsx';
import { replayTypeAhead } from '../../../viewer/page-view/text-boxes/type-ahead.ts';
import type { PlacePick } from '../../../viewer/placing/placement-mode.ts';
import type { DocumentProps } from '../../../workspace/tools/contributions.ts';
import { ReviewSection } from '../../review/review-section.tsx';
import { SuggestChangeSection } from '../../review/suggest-change-section.tsx';
import { commentToolStore } from './comment-tool-store.ts';
import { COMMENT_TOOLS, commentTool } from './comment-tools.ts';
import { dropNoteDraft, noteDraftStore, saveNoteDraft } from './note-draft.ts';
import { ToolSettings } from './tool-settings.tsx';
import { takeCommentTool, useCommentTool } from './use-comment-tool.ts';

/**
 * The draft lives in a store under the document's id and not in this component, so it outlasts a
 * closed panel. The dialog is open exactly as long as there is a draft. Text consisting only of
 * spaces cannot be submitted. Keys typed before the field had the focus are appended when it gets
 * it.
 */
function NoteDialog({ documentId }: { documentId: string }) {
  const draft = noteDraftStore((drafts) => drafts[documentId]);
  if (!draft) return null;
  const { place, text } = draft;
  // Keeps the place with every change of the text, since saving needs both.
  const write = (next: string) => noteDraftStore.setState({ [documentId]: { place, text: next } });
  return (
    <FormDialog
      width="sm"
      title="Notiz"
      submitLabel="Notiz setzen"
      canSubmit={text.trim() !== ''}
      loss={textLoss(text)}
      onSubmit={() => void saveNoteDraft(documentId)}
      onClose={() => dropNoteDraft(documentId)}
    >
      <TextAreaField
        label="Text"
        rows={5}
        value={text}
        onChange={({ target }) => write(target.value)}
        onFocus={() => replayTypeAhead((typed) => write(text + typed), true)}
      />
    </FormDialog>
  );
}

/**
 * Joins the tool in hand, which is shared by all documents, with the document on show. Choosing a
 * tile and pressing the chosen one again both go through `takeCommentTool`, so a repeated press
 * also takes the tool anew for this document.
 */
function Tools({ doc }: DocumentProps) {
  const { tool } = commentToolStore();
  // Starts a draft with an empty text, which opens the dialog below. The callback keeps its
  // identity as long as the document is the same, so `useCommentTool` does not get a new one with
  // each render.
  const askForNote = useCallback(
    (place: PlacePick) => noteDraftStore.setState({ [doc.id]: { place, text: '' } }),
    [doc.id],
  );
  // Has to run in a component that stays mounted with the panel: this is where the chosen tool is
  // tied to the document and to `askForNote`.
  useCommentTool(doc, askForNote);
  const { hint } = commentTool(tool);
  return (
    <PanelSection>
      <ToolTiles
        label="Kommentarwerkzeug"
        tools={COMMENT_TOOLS}
        value={tool}
        onChange={(id) => takeCommentTool(doc.id, id)}
        onRepeat={() => takeCommentTool(doc.id, tool)}
      />
      {hint && <Hint>{hint}</Hint>}
      <ToolSettings />
      <NoteDialog documentId={doc.id} />
    </PanelSection>
  );
}

/**
 * For a pure XFA document `Tools` is not mounted at all, so `useCommentTool` does not run there
 * either.
 */
export function CommentToolsPanel({ doc }: DocumentProps) {
  if (doc.proxy.isPureXfa) return <OnlyFields />;
  return (
    <div>
      <Tools doc={doc} />
      <SuggestChangeSection doc={doc} />
      <ReviewSection doc={doc} />
    </div>
  );
}
