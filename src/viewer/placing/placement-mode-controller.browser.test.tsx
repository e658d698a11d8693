/*
 * Runs placing requests against a document shown in a real browser view: events are dispatched at
 * points given in PDF units, and the picks that reach `onPlace` are compared with those same
 * units. `ask` opens the page, files the request and waits until the view listens; `screenPoint`
 * then turns PDF points into client coordinates for `pointer`. Both work on the shared `shown`, so
 * a view must be open before a point can be asked for. View and store follow with a delay, which
 * is why many steps wait with `until`.
 */
import { degrees } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { getPageView } from '../registry.ts';
import { canUndoLast, undoLast } from '../undo-commands.ts';
import { rotateView, setZoom } from '../view-commands.ts';
import {
  makePages,
  openTestDocument,
  pageDrawn,
  type ShownView,
  showDocument,
  swapBytes,
  until,
} from '../view-fixture.tsx';
import {
  type PlacedPoints,
  type PlacementMode,
  type PlacePick,
  placementModeStore,
  setPlacementMode,
} from './placement-mode.ts';

/**
 * Set by whichever test opens a view and read by `screenPoint`. Closing it in `afterEach` also
 * covers a test that failed halfway, so the next one starts without a leftover view.
 */
let shown: ShownView | undefined;
afterEach(() => {
  shown?.close();
  shown = undefined;
});

/**
 * Bubbles, so that a listener on an ancestor hears it as well. Unless `options` names a
 * `pointerType` it stays empty, which the hint treats like a mouse, not a finger. The event is
 * returned so that a test can read `defaultPrevented`.
 */
function pointer(type: string, target: Element, x: number, y: number, options: PointerEventInit = {}) {
  const event = new PointerEvent(type, {
    bubbles: true,
    cancelable: true,
    pointerId: 1,
    clientX: x,
    clientY: y,
    ...options,
  });
  target.dispatchEvent(event);
  return event;
}

/** Shows one A5 page, turned and cropped, and files a request for its document. */
async function ask(request: Omit<PlacementMode, 'onPlace'>) {
  const bytes = await makePages([[420, 595]], (pdf) => {
    pdf.getPage(0).setRotation(degrees(90));
    pdf.getPage(0).setCropBox(20, 30, 380, 500);
  });
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  const picks: PlacePick[] = [];
  // For each answer, whether the request was still filed at the moment `onPlace` ran: false for a
  // single request, true for a sticky one.
  const pending: boolean[] = [];
  setPlacementMode(doc.id, {
    ...request,
    onPlace: (pick) => {
      picks.push(pick);
      pending.push(placementModeStore.getState().byDoc[doc.id] != null);
    },
  });
  // The request is picked up in an effect after rendering, so a press dispatched right after
  // filing could go unheard.
  await until(() => shown!.entry.container.classList.contains('pv-placing'));
  return { id: doc.id, picks, pending };
}

/** Where a point of the page lies on the screen. */
function screenPoint(x: number, y: number): [number, number] {
  // Looked up anew on each call: after a zoom, a turn or a swap of the pages, an older view would
  // give stale positions. The viewport accounts for rotation and crop, and the box of the page
  // adds its place in the window.
  const view = getPageView(shown!.entry, 1)!;
  const { left, top } = view.div.getBoundingClientRect();
  const [dx, dy] = view.viewport.convertToViewportPoint(x, y);
  return [left + dx, top + dy];
}

test.each([0, 90, 270])(
  'a drag on a turned and cropped page gives its place in the file, view turned by %i°',
  async (turn) => {
    const { id, picks, pending } = await ask({ mode: 'drag' });
    setZoom(id, '0.8');
    rotateView(id, turn);
    const page = (await pageDrawn(shown!.entry, 1)).div;
    const text = page.querySelector('.textLayer span')!;

    // Begins on a span of the text layer, where a press would otherwise start selecting text.
    const down = pointer('pointerdown', text, ...screenPoint(100, 400));
    expect(down.defaultPrevented).toBe(true);
    pointer('pointermove', page, ...screenPoint(150, 420));
    expect(page.querySelector('.pv-place-rect')).not.toBeNull();
    pointer('pointerup', page, ...screenPoint(160, 470));

    expect(picks).toHaveLength(1);
    // Within half a unit of the unrotated file coordinates, whichever way the view is turned.
    for (const [index, value] of [100, 400, 160, 470].entries()) expect(picks[0].rect[index]).toBeCloseTo(value, 0);
    expect(picks[0]).toMatchObject({ page: 1, click: false });
    // Gone before the answer came, so that it may ask again.
    expect(pending).toEqual([false]);
    expect(page.querySelector('.pv-place')).toBeNull();
    await until(() => !shown!.entry.container.classList.contains('pv-placing'));
  },
);

test('a sticky series of points takes back a point, ends with a double click, and Escape ends the request', async () => {
  const readout = (points: unknown[]) => `${points.length} Punkte`;
  const { id, picks, pending } = await ask({ mode: 'points', preview: 'polygon', sticky: true, readout });
  const page = getPageView(shown!.entry, 1)!.div;
  const press = (x: number, y: number) => pointer('pointerdown', page, ...screenPoint(x, y));

  for (const [x, y] of [
    [100, 100],
    [200, 100],
    [300, 300],
  ])
    press(x, y);
  pointer('pointermove', page, ...screenPoint(250, 250));
  // Three points set, and the pointer counts as the fourth.
  expect(page.querySelector('.pv-place-readout')?.textContent).toBe('4 Punkte');
  // Takes back [300, 300] and leaves two points. The next press sets the third, and its repetition
  // at the same spot within 400 ms ends the series without adding a fourth.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace', cancelable: true }));
  press(200, 200);
  press(200, 200);
  expect(picks).toHaveLength(1);
  expect(picks[0].points).toHaveLength(3);
  expect(picks[0].click).toBe(false);
  expect(pending).toEqual([true]);

  // Begins another series, since the sticky request is still there. Escape must drop it together
  // with the request, so the number of picks stays at one.
  press(100, 100);
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }));
  expect(placementModeStore.getState().byDoc[id]).toBeNull();
  await until(() => !page.querySelector('.pv-place'));
  expect(picks).toHaveLength(1);
});

test.each([
  ['click', true],
  ['drag', false],
] as const)('without a pointer, the Enter key on a page answers a %s in its middle', async (mode, click) => {
  const { id, picks } = await ask({ mode });
  setZoom(id, 'page-fit');
  const text = (await pageDrawn(shown!.entry, 1)).div.querySelector('.textLayer')!;
  const enter = () => new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
  // Enter outside a page must not answer, or pressing it elsewhere in the window would place
  // something.
  document.body.dispatchEvent(enter());
  expect(picks).toEqual([]);
  text.dispatchEvent(enter());
  expect(picks).toMatchObject([{ page: 1, click }]);
  // The crop box starts at [20, 30] and measures 380 by 500, so its middle is 20 + 190 = 210 and
  // 30 + 250 = 280. With -1 digits, `toBeCloseTo` allows a difference below 5.
  const [x1, y1, x2, y2] = picks[0].rect;
  // Of the cropped page.
  expect((x1 + x2) / 2).toBeCloseTo(210, -1);
  expect((y1 + y2) / 2).toBeCloseTo(280, -1);
});

test('what lies under the hint can be pressed once it is seen', async () => {
  const { picks } = await ask({ mode: 'click', hint: 'Auf die Stelle klicken.' });
  const hint = document.querySelector('.pv-place-hint')!;
  const { left, top, height } = hint.getBoundingClientRect();
  const place = [left + 20, top + height / 2] as const;
  // The hint lets pointer events through, so this finds what lies beneath it, not the hint itself.
  const sheet = document.elementFromPoint(...place)!;
  // Neither a finger's press and move nor the first press without a move may answer: the hint
  // still hides the spot. Only the later move without touch fades it, and then a press counts.
  pointer('pointerdown', sheet, ...place, { pointerType: 'touch' });
  pointer('pointermove', sheet, ...place, { pointerType: 'touch' });
  pointer('pointerdown', sheet, ...place);
  expect(picks).toHaveLength(0);
  pointer('pointermove', sheet, ...place);
  await until(() => hint.matches('[data-seen-through]'));
  pointer('pointerdown', sheet, ...place);
  await until(() => picks.length === 1);
});

test('whoever uses the keyboard is told how to place what has no hint of its own', async () => {
  await ask({ mode: 'click', sticky: true });
  // A real key press, because a dispatched `KeyboardEvent` would not move the focus, and the text
  // appears only once the focused element matches `:focus-visible`.
  await userEvent.keyboard('{Tab}');
  await until(
    () => document.querySelector('[role=status] .pv-place-hint')?.textContent?.startsWith('Ohne Maus') === true,
  );
});

test('zooming between two points moves none of them', async () => {
  const { id, picks } = await ask({ mode: 'points', preview: 'polygon' });
  const corners = [
    [100, 100],
    [300, 100],
    [300, 250],
    [100, 250],
  ] as const;
  for (const [index, [x, y]] of corners.entries()) {
    // Two corners are set before the zoom and two after it. The wait below lets the redrawn page
    // show the begun series before the next press.
    if (index === 2) setZoom(id, '0.4');
    const page = (await pageDrawn(shown!.entry, 1)).div;
    await until(() => index < 2 || page.querySelector('.pv-place'));
    pointer('pointerdown', page, ...screenPoint(x, y));
  }
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }));
  expect(picks[0].points).toHaveLength(4);
  for (const [index, [x, y]] of corners.entries()) {
    expect(picks[0].points![index][0]).toBeCloseTo(x, -1);
    expect(picks[0].points![index][1]).toBeCloseTo(y, -1);
  }
});

test('a begun series goes on when the tool is back, and undo takes back its last point', async () => {
  let kept: PlacedPoints | undefined;
  // Stands in for the tool's own storage and outlives the request, which is what lets the series
  // resume.
  const series = {
    read: () => kept,
    write: (placed: PlacedPoints | undefined) => {
      kept = placed;
    },
  };
  const { id, picks } = await ask({ mode: 'points', preview: 'polygon', sticky: true, series });
  const page = getPageView(shown!.entry, 1)!.div;
  const press = (x: number, y: number) => pointer('pointerdown', page, ...screenPoint(x, y));
  press(100, 100);
  press(300, 100);
  const request = placementModeStore.getState().byDoc[id]!;
  // Unlike `cancelPlacement`, this leaves the stored series alone. Filing the same request again
  // then finds both points through `read`.
  setPlacementMode(id, null);
  await until(() => !page.querySelector('.pv-place'));
  setPlacementMode(id, request);
  await until(() => page.querySelector('.pv-place'));
  press(40, 400);
  expect(canUndoLast(getDocument(id)!)).toBe(true);
  await undoLast(id);
  press(300, 300);
  expect(kept?.points).toHaveLength(3);
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }));
  // Tens of units absorb the rounding to pixels: 100 becomes 10 and 300 becomes 30. The point at
  // [40, 400] is missing because undo removed it.
  expect(picks[0].points!.flat().map((value) => Math.round(value / 10))).toEqual([10, 10, 30, 10, 30, 30]);
  expect(kept).toBeUndefined();
  expect(canUndoLast(getDocument(id)!)).toBe(false);
});

test.each([false, true])(
  'what is drawn while an edit swaps the pages counts, also if the tool asks anew: %s',
  async (anew) => {
    const { id, picks } = await ask({ mode: 'drag', sticky: true });
    const { container } = shown!.entry;
    const { bytes } = getDocument(id)!;
    const old = getPageView(shown!.entry, 1)!.div;
    // Worked out once, before any swap, and used for both drags. If the view shifted with the new
    // pages, the second pick would show it.
    const places = [screenPoint(100, 200), screenPoint(200, 300)] as const;
    // Dispatches on the container, which stays while the pages inside it are replaced. `during`
    // runs between press and move, with the drag still open.
    const draw = async (during: () => unknown) => {
      pointer('pointerdown', container, ...places[0]);
      await during();
      pointer('pointermove', container, ...places[1]);
      expect(container.querySelector('.pv-place')?.checkVisibility()).toBe(true);
      pointer('pointerup', container, ...places[1]);
    };
    await draw(async () => {
      await swapBytes(id, bytes.slice());
      await until(() => container.querySelector('.pv-freeze'));
      const request = placementModeStore.getState().byDoc[id]!;
      // A copy is a new object, so the controller's effect runs again and replaces its listeners
      // in the middle of the drag.
      if (anew) setPlacementMode(id, { ...request });
      // The release must come after the old page has left the document, so the drag spans both
      // sets of pages.
      await until(() => !old.isConnected);
    });
    // Not awaited yet: the second drag happens entirely while the swap is under way, and its
    // answer may come only afterwards.
    const swapping = swapBytes(id, bytes.slice());
    await until(() => container.querySelector('.pv-freeze'));
    await draw(() => {});
    await swapping;
    await until(() => picks.length === 2);
    for (const { rect } of picks) {
      for (const [index, value] of [100, 200, 200, 300].entries()) expect(rect[index]).toBeCloseTo(value, 0);
    }
  },
);

test.each([true, false])(
  'a press on a form field is for the field where the tool leaves them: %s',
  async (leavesFields) => {
    const bytes = await makePages([[420, 595]], (pdf) => {
      pdf.getForm().createTextField('Ort').addToPage(pdf.getPage(0), { x: 60, y: 400, width: 150, height: 20 });
    });
    const doc = await openTestDocument(bytes);
    shown = await showDocument(doc);
    const picks: PlacePick[] = [];
    setPlacementMode(doc.id, { mode: 'click', sticky: true, leavesFields, onPlace: (pick) => void picks.push(pick) });
    const { container } = shown.entry;
    await until(() => container.matches('.pv-placing') && container.querySelector('.annotationLayer input'));
    // Inside the field, which spans 60 to 210 across and 400 to 420 up.
    const [x, y] = screenPoint(100, 410);
    const target = document.elementFromPoint(x, y)!;
    // The hit test already decides: the input is found only where the tool leaves the fields,
    // otherwise something else receives the press.
    expect(target.matches('input')).toBe(leavesFields);
    const press = pointer('pointerdown', target, x, y);
    // Left to the field, the press keeps its default action, so the input can take the focus, and
    // no pick arrives. Otherwise it is consumed and answers at once.
    expect([press.defaultPrevented, picks.length]).toEqual(leavesFields ? [false, 0] : [true, 1]);
  },
);
