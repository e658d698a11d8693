/*
 * Sends made-up wheel, gesture and touch events to the view and checks the scale reached and
 * whether the spot on the page stayed with the pointer or the fingers. A shared setup shows page
 * three of five at scale 1; the tests measure the spot before the gesture and compare it
 * afterwards.
 */
import { afterEach, expect, test } from 'vitest';
import { getPageView } from '../registry.ts';
import { goToPage, setZoom } from '../view-commands.ts';
import { makePages, openTestDocument, pageDrawn, type ShownView, showDocument, until } from '../view-fixture.tsx';
import { readViewState } from '../view-store.ts';

/** Wider than the view, and small enough that the engine draws it in full. */
const WIDE: [number, number] = [850, 300];

let shown: ShownView | undefined;
afterEach(() => shown?.close());

/**
 * The pages before and after the third leave the scroll position room to be corrected; at either
 * end the browser would clamp it.
 */
async function showPageThree() {
  const doc = await openTestDocument(await makePages(Array(5).fill(WIDE)));
  shown = await showDocument(doc);
  const { entry } = shown;
  await until(() => entry.viewer.pageViewsReady);
  setZoom(doc.id, '1');
  goToPage(doc.id, 3);
  entry.container.scrollTop += 100;
  const { div } = await pageDrawn(entry, 3);
  /** How far across and down the page a point of the screen is. */
  const onPage = (x: number, y: number) => {
    // Measured anew on each call; as a share of the page's size, a spot keeps its numbers at every
    // scale.
    const { left, top, width, height } = div.getBoundingClientRect();
    return [(x - left) / width, (y - top) / height];
  };
  return { id: doc.id, entry, onPage };
}

const expectSame = (now: number[], before: number[]) => {
  for (const [index, value] of now.entries()) expect(value).toBeCloseTo(before[index], 2);
};

test('the wheel with Strg zooms around the pointer, also in steps too small for one of the engine', async () => {
  const { id, entry, onPage } = await showPageThree();
  const before = onPage(500, 400);
  const turn = (deltaY: number, ctrlKey = true) => {
    const event = new WheelEvent('wheel', { deltaY, ctrlKey, clientX: 500, clientY: 400, cancelable: true });
    entry.container.dispatchEvent(event);
    return event.defaultPrevented;
  };
  // The turn of -100 is cut to -10, so the factor is exp(0.1), about 1.105.
  expect(turn(-100)).toBe(true);
  expect(readViewState(id).scale).toBeCloseTo(1.11, 2);
  // Fifty turns of -0.4 make exp(0.2), which takes 1.105 to about 1.35. Each alone is 0.4 percent
  // and would be lost if every step started from the rounded scale.
  for (let step = 0; step < 50; step++) turn(-0.4);
  expect(readViewState(id).scale).toBeCloseTo(1.35, 1);
  expectSame(onPage(500, 400), before);
  expect(turn(100, false)).toBe(false);
  // The page is drawn sharply afterwards.
  await until(() => getPageView(entry, 3)!.div.querySelector('canvas')!.width > WIDE[0] * 1.3);
});

test('two fingers on a touch pad zoom in Safari too, and touches count once', async () => {
  const { id, entry, onPage } = await showPageThree();
  const before = onPage(500, 400);
  const pinch = (type: string, scale: number) => {
    const event = new MouseEvent(type, { clientX: 500, clientY: 400, cancelable: true });
    entry.container.dispatchEvent(Object.assign(event, { scale }));
    return event.defaultPrevented;
  };
  const fingers = (...places: number[]) => {
    const target = entry.container;
    const touches = places.map((clientX, identifier) => new Touch({ identifier, target, clientX, clientY: 400 }));
    target.dispatchEvent(new TouchEvent('touchstart', { touches, cancelable: true }));
  };
  expect(pinch('gesturestart', 1)).toBe(true);
  pinch('gesturechange', 1.2);
  // Gesture scales count from the start, so this event adds only 1.5 / 1.2 = 1.25.
  pinch('gesturechange', 1.5);
  expect(readViewState(id).scale).toBeCloseTo(1.5, 1);
  expectSame(onPage(500, 400), before);
  // While two touches are down, gesture events no longer zoom, so the scale stays at 1.5 despite
  // the 2 below.
  fingers(450, 550);
  pinch('gesturestart', 1);
  pinch('gesturechange', 2);
  expect(readViewState(id).scale).toBeCloseTo(1.5, 1);
});

test('two fingers zoom and move the page between them', async () => {
  const { id, entry, onPage } = await showPageThree();
  const touch = (type: string, ...points: [number, number][]) => {
    const touches = points.map(
      ([clientX, clientY], identifier) => new Touch({ identifier, target: entry.container, clientX, clientY }),
    );
    entry.container.dispatchEvent(new TouchEvent(type, { touches, cancelable: true }));
  };
  const before = onPage(400, 300);
  touch('touchstart', [350, 300]);
  touch('touchstart', [350, 300], [450, 300]);
  // The distance goes from 100 to 120 to 140, which makes 1.4 in all, while the middle moves from
  // 400, 300 to 360, 260.
  touch('touchmove', [320, 280], [440, 280]);
  touch('touchmove', [290, 260], [430, 260]);
  // With one finger left the pinch is over, and the move after it changes nothing.
  touch('touchend', [290, 260]);
  touch('touchmove', [200, 200]);
  expect(readViewState(id).scale).toBeCloseTo(1.4, 1);
  expectSame(onPage(360, 260), before);
});
