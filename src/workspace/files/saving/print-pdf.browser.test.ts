import { afterEach, expect, test, vi } from 'vitest';
import { createPdf, savePdf } from '../../../pdf/document.ts';
import { documentStore } from '../../documents/document-store.ts';
import { openDocumentBytes } from '../open-document.ts';
import { printDocument } from './print-pdf.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  documentStore.setState({ docs: [], active: null });
});

test('what is printed stays there for as long as the print dialog has the focus', async () => {
  const doc = await createPdf();
  doc.addPage();
  const id = (await openDocumentBytes('Brief.pdf', await savePdf(doc)))!;
  await printDocument(id);
  const frame = document.querySelector<HTMLIFrameElement>('iframe[title="Druck: Brief.pdf"]')!;
  const print = vi.fn();
  Object.defineProperty(frame, 'contentWindow', { value: { focus() {}, print } });
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  frame.dispatchEvent(new Event('load'));
  expect(print).toHaveBeenCalled();
  vi.advanceTimersByTime(200_000);
  expect(frame.isConnected).toBe(true);
  focus.mockReturnValue(true);
  vi.advanceTimersByTime(60_000);
  expect(frame.isConnected).toBe(false);
});
