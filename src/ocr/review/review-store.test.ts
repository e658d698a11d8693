/*
 * Holds the write open through a mocked `applyRecognition` to check what the store reports
 * meanwhile. A first write ends in false and the finding returns; a second, requested twice, ends
 * in true and clears it.
 */
import { expect, test, vi } from 'vitest';
import { documentStore, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { openFinding } from '../../workspace/documents/open-drafts.ts';
import { applyRecognition } from '../ocr-commands.ts';
import type { OcrPageResult } from '../words/words.ts';
import { setReview, takeReview } from './review-store.ts';

vi.mock('../ocr-commands.ts', () => ({ applyRecognition: vi.fn() }));

test('recognised text that is being written is neither asked about nor written again', async () => {
  documentStore.setState({ docs: [{ id: 'scan' } as OpenDocument] });
  let finish = (_isDone: boolean) => {};
  // Runs synchronously inside `takeReview`, so `finish` already belongs to the write just started.
  vi.mocked(applyRecognition).mockImplementation(() => new Promise((resolve) => (finish = resolve)));
  setReview('scan', [{ page: 1, words: [{ text: 'Zeugnis' }] } as OcrPageResult]);
  expect(openFinding('scan')).toBeDefined();
  const failing = takeReview('scan');
  expect(openFinding('scan')).toBeUndefined();
  finish(false);
  expect(await failing).toBe(false);
  expect(openFinding('scan')).toBeDefined();
  const both = [takeReview('scan'), takeReview('scan')];
  finish(true);
  expect(await Promise.all(both)).toEqual([true, true]);
  // One call for the failed write and one shared by the pair.
  expect(applyRecognition).toHaveBeenCalledTimes(2);
  expect(openFinding('scan')).toBeUndefined();
});
