/**
 * Puts the chosen comment tool to work in a document's view, in one of three ways: the engine's own editor, a request for
 * a place, or the text selection. Every edit replaces the engine's document, so each is set up again after it.
 */

import { AnnotationEditorType, AnnotationEditorParamsType as Param } from 'pdfjs-dist';
import { useEffect } from 'react';
import { hexToRgb } from '../../../pdf/geometry/colors.ts';
import { isTouchScreen } from '../../../ui/taps.ts';
import { EDITOR_MODE_NONE } from '../../../viewer/engine-codes.ts';
import { changeEditorTool, keepLatePresses } from '../../../viewer/page-view/text-boxes/late-text-boxes.ts';
import { type PlacePick, setPlacementMode } from '../../../viewer/placing/placement-mode.ts';
import { useSelectionAction } from '../../../viewer/selection/selection-action.ts';
import { type PageQuads, selectionQuads } from '../../../viewer/selection/selection-quads.ts';
import { updateEditorParams, whenEditorReady } from '../../../viewer/view-commands.ts';
import { viewStateOf } from '../../../viewer/view-store.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { confirmComment } from '../../../workspace/documents/edit-document.ts';
import type { MarkupSubtype } from '../../builders/add-annotations.ts';
import { commentPlacement } from './comment-placement.ts';
import { type CommentToolValues, commentToolStore } from './comment-tool-store.ts';
import { type CommentToolId, commentTool } from './comment-tools.ts';
import { keepOpacityOfMarkings } from './keep-opacity.ts';
import { keepTypingInTextBoxes } from './keep-typing.ts';
import { keepLateMarkings } from './late-markings.ts';
import { keepLateStrokes } from './late-strokes.ts';
import { markAnywhere } from './mark-anywhere.ts';
import { markLetters, measureWhileMarking } from './mark-letters.ts';
import { markSelectedText } from './marked-text.ts';
import { partListedPages } from './part-listed-pages.ts';
import { showFrames } from './show-frames.ts';
import { writeAnywhere } from './write-anywhere.ts';

/** By finger the engine would mark the first word alone, and draw where one wants to scroll. */
const ENGINE_EDITORS: Partial<Record<CommentToolId, number>> = {
  highlight: isTouchScreen() ? EDITOR_MODE_NONE : AnnotationEditorType.HIGHLIGHT,
  text: AnnotationEditorType.FREETEXT,
  ink: AnnotationEditorType.INK,
};

/** Each by itself: a new colour for a selected text box must leave its font size alone. */
function useEngineSetting(id: string, isUsed: boolean, parameter: number, value: unknown): void {
  useEffect(() => {
    if (isUsed) updateEditorParams(id, parameter, value);
  }, [id, isUsed, parameter, value]);
}

function useEngineEditor({ id, proxy }: OpenDocument, ready: boolean): void {
  const { tool, highlight, pen, width, fontSize } = commentToolStore();
  const wanted = ENGINE_EDITORS[tool] ?? EDITOR_MODE_NONE;
  const active = viewStateOf(id, (view) => view.editorMode);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each engine document has editors of its own
  useEffect(() => {
    const leaving = new AbortController();
    // The editors may come only after the tool has been put down again.
    const isWanted = () => !leaving.signal.aborted;
    const take = async () => {
      await whenEditorReady(id);
      const isAllowed = wanted === EDITOR_MODE_NONE || !isWanted() || (await confirmComment(id));
      if (wanted !== EDITOR_MODE_NONE && isAllowed) void partListedPages(id);
      if (isAllowed) await changeEditorTool(id, wanted, isWanted);
      else if (isWanted()) commentToolStore.getState().set({ tool: 'select' });
    };
    if (ready) void take();
    return () => leaving.abort();
  }, [id, proxy, wanted, ready]);
  useEffect(() => () => void changeEditorTool(id, EDITOR_MODE_NONE), [id]);
  useEffect(() => {
    const leaving = new AbortController();
    if (ready && wanted === AnnotationEditorType.FREETEXT) {
      keepLatePresses(id, leaving.signal);
      writeAnywhere(id, leaving.signal);
    }
    if (ready && wanted === AnnotationEditorType.HIGHLIGHT) {
      markAnywhere(id, leaving.signal);
      keepLateMarkings(id, leaving.signal);
      measureWhileMarking(id, leaving.signal);
    }
    if (ready && wanted === AnnotationEditorType.INK) keepLateStrokes(id, leaving.signal);
    if (ready && wanted !== EDITOR_MODE_NONE) showFrames(id, leaving.signal);
    return () => leaving.abort();
  }, [id, wanted, ready]);
  useEffect(keepTypingInTextBoxes, []);
  useEffect(markLetters, []);
  useEffect(keepOpacityOfMarkings, []);

  // Before the switch is through, the settings would go to what the last tool left selected.
  const isUsed = (engineTool: CommentToolId) => tool === engineTool && active === wanted;
  useEngineSetting(id, isUsed('highlight'), Param.HIGHLIGHT_COLOR, highlight);
  useEngineSetting(id, isUsed('ink'), Param.INK_COLOR, pen);
  useEngineSetting(id, isUsed('ink'), Param.INK_THICKNESS, Number(width) * 2);
  useEngineSetting(id, isUsed('text'), Param.FREETEXT_COLOR, pen);
  useEngineSetting(id, isUsed('text'), Param.FREETEXT_SIZE, fontSize);
}

function usePlacing({ id, proxy }: OpenDocument, askForNote: (pick: PlacePick) => void): void {
  const { tool, pen, width, stamp, fill, opacity } = commentToolStore();
  // biome-ignore lint/correctness/useExhaustiveDependencies: an edit brings back a request that Escape had ended
  useEffect(() => {
    setPlacementMode(id, commentPlacement(id, { tool, pen, width, stamp, fill, opacity }, askForNote));
  }, [id, proxy, tool, pen, width, stamp, fill, opacity, askForNote]);
  useEffect(() => () => setPlacementMode(id, null), [id]);
}

const MARKUPS: Partial<Record<CommentToolId, MarkupSubtype>> = {
  highlight: 'Highlight',
  underline: 'Underline',
  strike: 'StrikeOut',
};

type MarkingValues = Pick<CommentToolValues, 'tool' | 'highlight' | 'pen'>;

function markWithTool(id: string, { tool, highlight, pen }: MarkingValues, parts: readonly PageQuads[]) {
  const kind = MARKUPS[tool];
  return kind && markSelectedText(id, parts, kind, { color: hexToRgb(kind === 'Highlight' ? highlight : pen) });
}

/** Text that is selected already when a tool for it is chosen is marked at once. */
export function takeCommentTool(id: string, tool: CommentToolId): void {
  const parts = MARKUPS[tool] ? selectionQuads(id) : [];
  commentToolStore.getState().set({ tool });
  if (parts.length === 0) return;
  getSelection()?.removeAllRanges();
  void markWithTool(id, commentToolStore.getState(), parts);
}

function useMarkingOfText(id: string): void {
  const values = commentToolStore();
  const { tool } = values;
  const { label, icon } = commentTool(tool);
  const run = (parts: PageQuads[]) => markWithTool(id, values, parts);
  useSelectionAction(id, MARKUPS[tool] && { label, Icon: icon, run, isEngines: !!ENGINE_EDITORS[tool] });
}

/** `askForNote` has to stay the same function. */
export function useCommentTool(doc: OpenDocument, askForNote: (pick: PlacePick) => void): void {
  const ready = viewStateOf(doc.id, (view) => view.ready);
  useEngineEditor(doc, ready);
  usePlacing(doc, askForNote);
  useMarkingOfText(doc.id);
}
