/*
 * Calls the grid's dragenter handler directly with two kinds of data and looks at both of its
 * effects: whether the event is accepted and which gap is marked. Plain text must leave both
 * untouched, while the organiser's own type must be accepted without waiting for a dragover.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { DragEvent as ReactDragEvent } from 'react';
import { expect, test } from 'vitest';
import { gridDragHandlers } from './grid-drag.ts';
import { createOrganiser } from './organiser-store.ts';

test('a page takes what is dragged onto it from the moment it arrives, and no texts', () => {
  // Building the store reads nothing of the proxy but its page count.
  const organiser = createOrganiser('', { numPages: 3 } as PDFDocumentProxy);
  const { onDragEnter } = gridDragHandlers(organiser);
  const enter = (type: string) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.setData(type, '0');
    const event = new DragEvent('dragenter', { dataTransfer, cancelable: true });
    // An event that was never dispatched has no target, hence no tile, and the gap falls back to
    // the page count, 3.
    onDragEnter!(event as unknown as ReactDragEvent<HTMLElement>);
    return [event.defaultPrevented, organiser.store.getState().dropAt];
  };
  expect(enter('text/plain')).toEqual([false, undefined]);
  expect(enter('application/x-parvela-pages')).toEqual([true, 3]);
});
