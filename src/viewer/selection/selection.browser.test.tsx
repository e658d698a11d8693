/*
 * Checks the selection helpers, the overlay's offsets and the selection bar against a small
 * hand-written page with real layout. Before each test the page is rebuilt and its scrolling box
 * registered as the view doc-1, so selections and scroll positions start afresh.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../ui/look/theme.css';
import { offsetInContainer, overlayRoot } from '../overlays/overlay-root.ts';
import { registerViewer, type ViewerEntry } from '../registry.ts';
import { caretRangeAt, selectedViewerText } from './selection.ts';
import { SelectionBar, SelectionBarButton } from './selection-bar.tsx';

let container: HTMLElement;
let text: HTMLElement;

beforeEach(() => {
  document.body.innerHTML = `
    <p id="panel">Seitenleiste</p>
    <div id="view" style="position: relative; width: 300px; height: 200px; overflow: auto; border: 3px solid">
      <div style="height: 150px"></div>
      <p id="text" style="margin: 0 0 0 40px; border: 5px solid; height: 600px">Vertrag</p>
    </div>`;
  container = document.getElementById('view')!;
  text = document.getElementById('text')!;
  // The container is enough here, as the selected text is judged only by whether its anchor lies
  // inside it.
  registerViewer('doc-1', { container } as ViewerEntry);
});

test('only text selected in the view counts', () => {
  getSelection()!.selectAllChildren(text);
  expect(selectedViewerText('doc-1')).toBe('Vertrag');
  expect(selectedViewerText('doc-2')).toBe('');
  getSelection()!.selectAllChildren(document.getElementById('panel')!);
  expect(selectedViewerText('doc-1')).toBe('');
  // A collapsed selection inside the view has an anchor there but no text, so it counts as none.
  getSelection()!.collapse(text.firstChild, 2);
  expect(selectedViewerText('doc-1')).toBe('');
});

test('the caret is found under the pointer', () => {
  const range = document.createRange();
  range.setStart(text.firstChild!, 3);
  const { left, top, height } = range.getBoundingClientRect();
  // Half the height down, the point lies within the line of text instead of on its edge.
  const caret = caretRangeAt({ clientX: left, clientY: top + height / 2 });
  expect([caret?.startContainer, caret?.startOffset]).toEqual([text.firstChild, 3]);
});

test('an overlay stands on its element, however far the view is scrolled', () => {
  const overlay = overlayRoot(container);
  expect(overlayRoot(container)).toBe(overlay);
  for (const scrollTop of [0, 120]) {
    container.scrollTop = scrollTop;
    // Margin 40 plus border 5 gives 45, and the spacer's 150 plus border 5 gives 155. The view's
    // own border of 3 isn't counted, and scrolling by 120 changes nothing.
    expect(offsetInContainer(container, text)).toEqual({ x: 45, y: 155 });
  }
});

test('a press on the selection bar keeps the selection', async () => {
  // Reads the selection at the moment of the click, so its return value tells whether the press
  // left it in place.
  const copy = vi.fn(() => selectedViewerText('doc-1'));
  const root = createRoot(overlayRoot(container));
  // Renders at once, so the bar is there before the text is selected and the button pressed.
  flushSync(() =>
    root.render(
      <SelectionBar x={100} y={140} height={20}>
        <SelectionBarButton label="Kopieren" onClick={copy}>
          K
        </SelectionBarButton>
      </SelectionBar>,
    ),
  );
  getSelection()!.selectAllChildren(text);
  await page.getByRole('toolbar', { name: 'Auswahl' }).getByRole('button', { name: 'Kopieren' }).click();
  expect(copy).toHaveReturnedWith('Vertrag');
  root.unmount();
});
