/** For tests: opens made-up documents and shows them in a real view. */

import { AnnotationEditorType } from 'pdfjs-dist';
import { useEffect } from 'react';
import { createRoot } from 'react-dom/client';
import { createPdf, savePdf } from '../pdf/document.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import {
  documentStore,
  getDocument,
  makeDocumentId,
  type OpenDocument,
} from '../workspace/documents/document-store.ts';
import { contribute } from '../workspace/tools/contributed.ts';
import type { ViewPartProps } from '../workspace/tools/contributions.ts';
import { PageViewer } from './page-viewer.tsx';
import { getPageView, getViewer, type ViewerEntry } from './registry.ts';
import { setEditorMode } from './view-commands.ts';
import { readViewState } from './view-store.ts';
import '../ui/look/theme.css';

type Pdf = Awaited<ReturnType<typeof createPdf>>;

export const A5: [number, number] = [420, 595];
export const A3: [number, number] = [842, 1191];

/** A PDF with one page per size, each with its number on it. */
export async function makePages(sizes: [number, number][], change?: (pdf: Pdf) => unknown): Promise<Uint8Array> {
  const pdf = await createPdf();
  for (const [index, size] of sizes.entries()) pdf.addPage(size).drawText(`Seite ${index + 1}`, { x: 40, y: 300 });
  await change?.(pdf);
  return savePdf(pdf);
}

export async function openTestDocument(bytes: Uint8Array): Promise<OpenDocument> {
  const doc: OpenDocument = {
    id: makeDocumentId(),
    name: 'Probe.pdf',
    bytes,
    proxy: await openRenderDocument(bytes),
    version: 0,
    dirty: false,
    undo: [],
    redo: [],
    savedInput: '',
    tool: null,
    toolsOpen: false,
    panel: null,
    busy: null,
    page: 1,
    split: null,
  };
  documentStore.getState().add(doc);
  return doc;
}

/** Puts other bytes into the open document, as every edit and undo does. */
export async function swapBytes(id: string, bytes: Uint8Array): Promise<void> {
  const proxy = await openRenderDocument(bytes);
  documentStore.getState().patch(id, ({ version }) => ({ bytes, proxy, version: version + 1 }));
}

function MainView({ id }: { id: string }) {
  const doc = documentStore(({ docs }) => docs.find((record) => record.id === id));
  return doc && <PageViewer key={id} doc={doc} />;
}

/** A busy machine may take its time. */
const PATIENCE_MS = 60_000;

export async function until<T>(what: () => T | null | undefined | false): Promise<T> {
  for (const start = performance.now(); performance.now() - start < PATIENCE_MS; ) {
    const value = what();
    if (value) return value;
    await new Promise((resolve) => setTimeout(resolve, 16));
  }
  throw new Error(`Never came true: ${what}`);
}

export interface ShownView {
  entry: ViewerEntry;
  host: HTMLElement;
  /** Puts another open document into the view, as a click on its tab does. */
  change: (to: OpenDocument) => void;
  /** Takes the view away; the document stays open. */
  leave: () => void;
  close: () => void;
}

/** Views whose tools listen. All parts of a view begin in the same moment, so that one speaks for the others. */
const withTools = new Set<string>();
function ToolsWitness({ viewId }: ViewPartProps) {
  useEffect(() => {
    withTools.add(viewId);
    return () => void withTools.delete(viewId);
  }, [viewId]);
  return null;
}
contribute({ everyViewParts: [async () => ToolsWitness] });

/**
 * Shows an open document's main view, 800 by 600 pixels, and waits until its current page is drawn and the contributed
 * parts of the view are there.
 */
export async function showDocument({ id }: OpenDocument): Promise<ShownView> {
  const host = document.createElement('div');
  host.style.cssText = 'position:fixed;left:0;top:0;width:800px;height:600px';
  document.body.append(host);
  const root = createRoot(host);
  root.render(<MainView id={id} />);
  await until(() => readViewState(id).ready);
  const entry = getViewer(id)!;
  // Which one that is may change before it is drawn.
  await until(() => drawnPage(entry, getDocument(id)!.page));
  await until(() => withTools.has(id));
  const leave = () => {
    root.unmount();
    host.remove();
  };
  return {
    entry,
    host,
    change: (to) => root.render(<MainView id={to.id} />),
    leave,
    close: () => {
      leave();
      documentStore.getState().remove(id);
    },
  };
}

function drawnPage(entry: ViewerEntry, page: number) {
  const view = getPageView(entry, page);
  // Right after an edit, the pages of the version before still stand there.
  const isPresent = documentStore.getState().docs.some(({ proxy }) => proxy === entry.viewer.pdfDocument);
  if (!isPresent || view?.renderingState !== 3) return null;
  return view.div.querySelector('.textLayer .endOfContent, .xfaLayer > *') && view;
}

/** Waits until a page is drawn with its text, which XFA forms have in a layer of their own. */
export const pageDrawn = (entry: ViewerEntry, page: number) => until(() => drawnPage(entry, page));

/** With the keyboard, where the focus is. */
export const type = (text: string) => document.execCommand('insertText', false, text);

/** Clicks on the first page with the tool for text boxes, so that typing goes into a new one. */
export async function beginTextBox({ host }: ShownView, id: string, down = 120): Promise<void> {
  await setEditorMode(id, AnnotationEditorType.FREETEXT);
  await until(() => readViewState(id).editorMode === AnnotationEditorType.FREETEXT);
  const layer = await until(() => host.querySelector<HTMLElement>('.annotationEditorLayer.freetextEditing'));
  const { x, y } = layer.getBoundingClientRect();
  const place = { bubbles: true, isPrimary: true, clientX: x + 80, clientY: y + down };
  for (const event of ['pointerdown', 'pointerup']) layer.dispatchEvent(new PointerEvent(event, place));
  await until(() => document.activeElement?.closest('.freeTextEditor'));
}

/** Of the first page. */
export async function textBoxesIn(bytes: Uint8Array): Promise<string[]> {
  const proxy = await openRenderDocument(bytes);
  const annotations = await (await proxy.getPage(1)).getAnnotations();
  await proxy.loadingTask.destroy();
  return annotations.map(({ contentsObj }) => contentsObj.str);
}
