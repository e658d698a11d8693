/*
 * Recolours a highlight through the engine's editor and reads colour and opacity from the saved
 * bytes. The order matters: keepOpacityOfMarkings has to replace updateParams before the colour
 * changes, and a marking must be selected by then, as its class is reached only through the
 * selection.
 */
import { AnnotationEditorType, AnnotationEditorParamsType as Param } from 'pdfjs-dist';
import { expect, onTestFinished, test } from 'vitest';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { setEditorMode, updateEditorParams } from '../../../viewer/view-commands.ts';
import { A5, makePages, openTestDocument, showDocument, until } from '../../../viewer/view-fixture.tsx';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { currentBytes } from '../../../workspace/documents/edit-document.ts';
import { addTextMarkupAnnotation } from '../../builders/add-annotations.ts';
import { keepOpacityOfMarkings } from './keep-opacity.ts';

test('a pale marking that turns green stays pale', async () => {
  const quad = [40, 320, 120, 320, 40, 295, 120, 295];
  const bytes = await makePages([A5], (pdf) =>
    addTextMarkupAnnotation(pdf, 0, [quad], 'Highlight', { color: [1, 1, 0], opacity: 0.6, author: 'Anna' }),
  );
  const { id } = await openTestDocument(bytes);
  const shown = await showDocument(getDocument(id)!);
  onTestFinished(() => shown.close());
  keepOpacityOfMarkings();
  await setEditorMode(id, AnnotationEditorType.HIGHLIGHT);
  const marking = await until(() => document.querySelector<HTMLElement>('.highlightEditor'));
  marking.focus();
  // Focus selects the marking, but perhaps not at once. With nothing selected, the colour would
  // change without the opacity being kept.
  await until(() => shown.entry.editor?.firstSelectedEditor);
  updateEditorParams(id, Param.HIGHLIGHT_COLOR, '#00FF00');

  const written = await openRenderDocument(await currentBytes(getDocument(id)!));
  const [{ color, opacity }] = await (await written.getPage(1)).getAnnotations();
  // Colours are read as bytes from 0 to 255, opacity as a fraction: 0.6 is what the marking began
  // with.
  expect([...color, opacity]).toEqual([0, 255, 0, expect.closeTo(0.6)]);
});
