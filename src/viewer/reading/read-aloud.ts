/** Reads a document aloud, sentence by sentence from a page to the end. One at a time in the whole window. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { createStore } from '../../ui/create-store.ts';
import { notify } from '../../ui/notify.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { documentLanguage } from '../document-language.ts';
import { getViewer } from '../registry.ts';
import { goToPage } from '../view-commands.ts';
import { canSpeak, pickVoice, speakSentence, speaksOverNetwork } from './speech.ts';
import { splitSentences } from './split-sentences.ts';

interface ReadAloudState {
  status: 'idle' | 'speaking' | 'paused';
  /** The document that is read. */
  docId: string | null;
  /** The page that is read, counted from 1. */
  page: number;
  pages: number;
}

export const readAloudStore = createStore<ReadAloudState>(() => ({ status: 'idle', docId: null, page: 1, pages: 0 }));

export function isReadAloud(
  documentId: string,
  { docId, status }: ReadAloudState = readAloudStore.getState(),
): boolean {
  return docId === documentId && status !== 'idle';
}

/** Raised by every start and stop; a reading that began under another number ends at its next step. */
let readAloudGeneration = 0;

export function stopReadAloud(): void {
  readAloudGeneration++;
  if (canSpeak()) {
    // Paused speech can't be cancelled everywhere.
    speechSynthesis.resume();
    speechSynthesis.cancel();
  }
  readAloudStore.setState({ status: 'idle', docId: null });
}

export function pauseReadAloud(): void {
  if (readAloudStore.getState().status !== 'speaking') return;
  speechSynthesis.pause();
  readAloudStore.setState({ status: 'paused' });
}

export function resumeReadAloud(): void {
  if (readAloudStore.getState().status !== 'paused') return;
  speechSynthesis.resume();
  readAloudStore.setState({ status: 'speaking' });
}

async function pageSentences(proxy: PDFDocumentProxy, page: number): Promise<string[]> {
  try {
    const { readFilledPage } = await import('./reading-pages.ts');
    return (await readFilledPage(proxy, page)).blocks.flatMap(({ text }) => splitSentences(text));
  } catch (error) {
    console.error(error);
    notify.error(`Seite ${page} lässt sich nicht lesen und wird beim Vorlesen übersprungen.`);
    return [];
  }
}

async function mayUseNetworkVoice(): Promise<boolean> {
  const answer = await askConfirm(
    'Mit einer Stimme aus dem Netz vorlesen?',
    'Für die Sprache dieses Dokuments hat das Gerät keine eigene Stimme. Der Browser würde den Text zum Vorlesen an seinen Sprachdienst senden.',
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'send', label: 'Trotzdem vorlesen', variant: 'danger' },
    ],
  );
  return answer === 'send';
}

/** One sentence may be beyond a voice. After so many in a row, nobody hears anything while the pages go by. */
const MOST_UNSPOKEN = 3;

async function readAloud(
  documentId: string,
  proxy: PDFDocumentProxy,
  firstPage: number,
  onPage?: (page: number) => void,
): Promise<void> {
  if (!canSpeak()) return;
  stopReadAloud();
  const generation = ++readAloudGeneration;
  const isCurrent = () => generation === readAloudGeneration;
  readAloudStore.setState({ status: 'speaking', docId: documentId, page: firstPage, pages: proxy.numPages });

  const language = (await documentLanguage(proxy)) || document.documentElement.lang || 'de-DE';
  const voice = await pickVoice(language);
  if (isCurrent() && speaksOverNetwork(voice) && !(await mayUseNetworkVoice())) {
    if (isCurrent()) stopReadAloud();
    return;
  }
  let anythingRead = false;
  let unspoken = 0;
  for (let page = firstPage; isCurrent(); page++) {
    // An edit gives the document a new engine document and soon closes the old one.
    const now = getDocument(documentId)?.proxy ?? proxy;
    if (page > now.numPages) break;
    readAloudStore.setState({ page, pages: now.numPages });
    onPage?.(page);
    for (const sentence of await pageSentences(now, page)) {
      if (!isCurrent()) return;
      anythingRead = true;
      unspoken = (await speakSentence(sentence, language, voice)) ? 0 : unspoken + 1;
      if (unspoken < MOST_UNSPOKEN || !isCurrent()) continue;
      stopReadAloud();
      notify.error('Vorlesen hat nicht geklappt. Der Browser findet auf diesem Gerät keine Stimme, die spricht.');
      return;
    }
  }
  if (!isCurrent()) return;
  readAloudStore.setState({ status: 'idle', docId: null });
  if (!anythingRead) notify.info('Hier steht kein lesbarer Text. Bei einem Scan hilft die Texterkennung.');
}

/** Starts at the page that the person looks at, or stops the reading of this document. */
export function toggleReadAloud(documentId: string): void {
  const doc = getDocument(documentId);
  if (!doc) return;
  if (isReadAloud(documentId)) {
    stopReadAloud();
    return;
  }
  const inTextView = () => getDocument(documentId)?.tool === 'reflow';
  const firstPage = inTextView() ? doc.page : (getViewer(documentId)?.viewer.currentPageNumber ?? 1);
  void readAloud(documentId, doc.proxy, firstPage || 1, (page) => {
    if (!inTextView()) goToPage(documentId, page);
  });
}
