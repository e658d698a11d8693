/*
 * Mounts a list of 105 rows with two buttons each between two outside buttons, and drives it with
 * real key presses. The focused element's text tells where each sequence ends, and each one starts
 * where the one before left the focus, so their order matters.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { VirtualList } from './virtual-list.tsx';

test('Tab passes a long list of buttons in one row, and comes back to the one that the arrow keys led to', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => root.unmount());
  const marks = Array.from({ length: 105 }, (_, index) => `Markierung ${index + 1}`);
  // Renders at once, so that the buttons exist when the first one is looked up below.
  flushSync(() =>
    root.render(
      <>
        <button type="button">Suchen</button>
        <VirtualList oneStop label="Markierungen" items={marks} keyOf={(mark) => mark} rowHeight={20}>
          {(mark) => (
            <>
              <button type="button">{mark}</button>
              <button type="button">{mark} entfernen</button>
            </>
          )}
        </VirtualList>
        <button type="button">Anwenden</button>
      </>,
    ),
  );
  const reached = async (keys: string) => {
    await userEvent.keyboard(keys);
    return document.activeElement?.textContent;
  };
  document.querySelector('button')!.focus();
  expect(await reached('{Tab}')).toBe('Markierung 1');
  expect(await reached('{Tab}{Tab}')).toBe('Anwenden');
  // Back over "Markierung 1 entfernen" to "Markierung 1", then down a row.
  expect(await reached('{Shift>}{Tab}{Tab}{/Shift}{ArrowDown}')).toBe('Markierung 2');
  // Out to "Anwenden" and back: row 2 is now the stop, no longer row 1.
  expect(await reached('{Tab}{Tab}{Shift>}{Tab}{/Shift}')).toBe('Markierung 2 entfernen');
});
