/**
 * Puts the chosen comment tool to work in a document's view, in one of three ways: the engine's own editor, a request for
 * a place, or the text selection. Every edit replaces the engine's document, so each is set up again after it.
 */

import { AnnotationEditorType, AnnotationEditorParamsType as Param } from 'pdfjs-dist';
import { useEffect } from 'react';
import { hexToRgb } from '../../../pdf/geometry/colors.ts';
import { EDITOR_MODE_NONE } from '../../../viewer/engine-codes.ts';
import { type PlacePick, setPlacementMode } from '../../../viewer/placing/placement-mode.ts';
import { getViewer } from '../../../viewer/registry.ts';
import { selectionQuads } from '../../../viewer/selection/selection-quads.ts';
import { setEditorMode, updateEditorParams, whenEditorReady } from '../../../viewer/view-commands.ts';
import { viewStateOf } from '../../../viewer/view-store.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { markText } from '../comment-commands.ts';
import { closeGapsInMarkings } from './close-gaps.ts';
import { commentPlacement } from './comment-placement.ts';
import { commentToolStore } from './comment-tool-store.ts';
import type { CommentToolId } from './comment-tools.ts';
import { keepTypingInTextBoxes } from './keep-typing.ts';

const ENGINE_EDITORS: Partial<Record<CommentToolId, number>> = {
  highlight: AnnotationEditorType.HIGHLIGHT,
  text: AnnotationEditorType.FREETEXT,
  ink: AnnotationEditorType.INK,
};

function useEngineEditor({ id, proxy }: OpenDocument, ready: boolean): void {
  const { tool, highlight, pen, width, fontSize } = commentToolStore();
  const wanted = ENGINE_EDITORS[tool] ?? EDITOR_MODE_NONE;
  const active = viewStateOf(id, (view) => view.editorMode);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each engine document has editors of its own
  useEffect(() => {
    const leaving = new AbortController();
    // The editors may come only after the tool has been put down again.
    if (ready) void whenEditorReady(id).then(() => (leaving.signal.aborted ? undefined : setEditorMode(id, wanted)));
    return () => leaving.abort();
  }, [id, proxy, wanted, ready]);
  useEffect(() => () => void setEditorMode(id, EDITOR_MODE_NONE), [id]);
  useEffect(keepTypingInTextBoxes, []);
  useEffect(closeGapsInMarkings, []);

  useEffect(() => {
    // Before the switch is through, the settings would go to what the last tool left selected.
    if (active !== wanted) return;
    if (tool === 'highlight') updateEditorParams(id, Param.HIGHLIGHT_COLOR, highlight);
    if (tool === 'ink') {
      updateEditorParams(id, Param.INK_COLOR, pen);
      updateEditorParams(id, Param.INK_THICKNESS, Number(width) * 2);
    }
    if (tool === 'text') {
      updateEditorParams(id, Param.FREETEXT_COLOR, pen);
      updateEditorParams(id, Param.FREETEXT_SIZE, fontSize);
    }
  }, [id, active, wanted, tool, highlight, pen, width, fontSize]);
}

function usePlacing({ id, proxy }: OpenDocument, askForNote: (pick: PlacePick) => void): void {
  const { tool, pen, width, stamp, fill, opacity } = commentToolStore();
  // biome-ignore lint/correctness/useExhaustiveDependencies: an edit brings back a request that Escape had ended
  useEffect(() => {
    setPlacementMode(id, commentPlacement(id, { tool, pen, width, stamp, fill, opacity }, askForNote));
  }, [id, proxy, tool, pen, width, stamp, fill, opacity, askForNote]);
  useEffect(() => () => setPlacementMode(id, null), [id]);
}

function useLiningOfSelection(id: string, ready: boolean): void {
  const tool = commentToolStore((state) => state.tool);
  useEffect(() => {
    const container = ready && getViewer(id)?.container;
    if (!container || (tool !== 'underline' && tool !== 'strike')) return;
    const leaving = new AbortController();
    const { signal } = leaving;
    const mark = () => {
      const parts = signal.aborted ? [] : selectionQuads(id);
      if (parts.length === 0) return;
      getSelection()?.removeAllRanges();
      const color = hexToRgb(commentToolStore.getState().pen);
      void markText(id, parts, tool === 'underline' ? 'Underline' : 'StrikeOut', { color });
    };
    // The selection is final only after the event.
    container.addEventListener('pointerup', ({ button }) => button === 0 && setTimeout(mark), { signal });
    return () => leaving.abort();
  }, [id, tool, ready]);
}

/** `askForNote` has to stay the same function. */
export function useCommentTool(doc: OpenDocument, askForNote: (pick: PlacePick) => void): void {
  const ready = viewStateOf(doc.id, (view) => view.ready);
  useEngineEditor(doc, ready);
  usePlacing(doc, askForNote);
  useLiningOfSelection(doc.id, ready);
}
