/** "Kommentieren": the tools, their settings, change suggestions and the review round. */

import { useState } from 'react';
import { ONLY_FIELDS } from '../../../pdf/xfa/hidden-pages.ts';
import { PanelSection } from '../../../ui/controls/panel-section.tsx';
import { TextAreaField } from '../../../ui/controls/text-area.tsx';
import { ToolTiles } from '../../../ui/controls/tool-tiles.tsx';
import type { PlacePick } from '../../../viewer/placing/placement-mode.ts';
import type { DocumentProps } from '../../../workspace/tools/contributions.ts';
import { FormDialog } from '../../form-dialog.tsx';
import { ReviewSection } from '../../review/review-section.tsx';
import { SuggestChangeSection } from '../../review/suggest-change-section.tsx';
import { placeNote } from './comment-placement.ts';
import { commentToolStore } from './comment-tool-store.ts';
import { COMMENT_TOOLS, commentTool } from './comment-tools.ts';
import { ToolSettings } from './tool-settings.tsx';
import { useCommentTool } from './use-comment-tool.ts';

function NoteDialog({ onSubmit, onClose }: { onSubmit: (text: string) => void; onClose: () => void }) {
  const [text, setText] = useState('');
  const submit = () => {
    onClose();
    onSubmit(text.trim());
  };
  return (
    <FormDialog
      title="Notiz"
      submitLabel="Notiz setzen"
      canSubmit={text.trim() !== ''}
      onSubmit={submit}
      onClose={onClose}
    >
      <TextAreaField label="Text" rows={5} value={text} onChange={({ target }) => setText(target.value)} />
    </FormDialog>
  );
}

function Tools({ doc }: DocumentProps) {
  const { tool, set } = commentToolStore();
  const [notePlace, setNotePlace] = useState<PlacePick>();
  useCommentTool(doc, setNotePlace);
  const { hint } = commentTool(tool);
  return (
    <PanelSection styleClass="gap-4! pt-4!">
      <ToolTiles label="Kommentarwerkzeug" tools={COMMENT_TOOLS} value={tool} onChange={(id) => set({ tool: id })} />
      {hint && <p className="text-caption text-muted">{hint}</p>}
      <ToolSettings />
      {notePlace && (
        <NoteDialog onSubmit={(text) => placeNote(doc.id, notePlace, text)} onClose={() => setNotePlace(undefined)} />
      )}
    </PanelSection>
  );
}

export function CommentToolsPanel({ doc }: DocumentProps) {
  if (doc.proxy.isPureXfa) return <p className="p-4 text-label text-muted">{ONLY_FIELDS}</p>;
  return (
    <div>
      <Tools doc={doc} />
      <SuggestChangeSection doc={doc} />
      <ReviewSection doc={doc} />
    </div>
  );
}
