/*
 * Measures the contrast of text and ground colours as the browser resolves them from the
 * stylesheet. For each scheme the test goes through the accents, puts each on the page, and
 * computes the ratio for each pair in PAIRS. The order matters: luminance reads whatever scheme
 * and accent are on the root at that moment.
 */
import { beforeAll, expect, test } from 'vitest';
import { ACCENTS, applyLook } from './look.ts';
import './theme.css';
import { applyThemeScheme } from './theme-store.ts';

const GROUNDS = ['canvas', 'surface', 'sunken', 'hover', 'viewer'];

/** Each text colour with every ground that it stands on. */
const PAIRS: [string, string[]][] = [
  ['ink', GROUNDS],
  ['muted', [...GROUNDS, 'track']],
  ['faint', ['canvas', 'surface', 'sunken']],
  ['danger', ['canvas', 'surface', 'hover', 'danger-soft']],
  ['ok', ['surface', 'ok-soft']],
  ['warn', ['surface', 'warn-soft']],
  ['select-ink', ['select']],
  ['accent-ink', ['surface', 'hover', 'accent-soft']],
  ['on-accent', ['accent', 'accent-ink', 'danger']],
  ['surface', ['ink']],
];

let pen: CanvasRenderingContext2D;
beforeAll(() => {
  pen = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
});

/**
 * The probe element turns the custom property into a computed colour, and one painted canvas pixel
 * turns that into bytes, whatever notation the stylesheet uses.
 */
function luminance(token: string): number {
  const probe = document.createElement('i');
  probe.style.color = `var(--color-${token})`;
  document.body.append(probe);
  // The computed style is live, so it must be read before the probe leaves the page.
  pen.fillStyle = getComputedStyle(probe).color;
  probe.remove();
  pen.fillRect(0, 0, 1, 1);
  const [red, green, blue] = [...pen.getImageData(0, 0, 1, 1).data].map((value) => {
    // Undoes the sRGB curve, as luminance is a weighted sum of linear light.
    const part = value / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(text: string, ground: string): number {
  // Sorting makes the ratio independent of which of the two is darker: black and white give 1.05 /
  // 0.05 = 21 either way.
  const [dark, light] = [luminance(text), luminance(ground)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

test.each(['light', 'dark', 'gray'] as const)(
  'every text can be read in the scheme %s, with every accent',
  (scheme) => {
    applyThemeScheme(scheme);
    const faint = ACCENTS.flatMap(({ value: accent }) => {
      applyLook({ accent, uiScale: 1, motion: 'system', darkPages: false });
      return PAIRS.flatMap(([text, grounds]) => grounds.map((ground) => ({ accent, text, ground }))).map((pair) => ({
        ...pair,
        contrast: Number(contrast(pair.text, pair.ground).toFixed(2)),
      }));
    });
    // Comparing the list with an empty one makes a failure name the accent, text, ground and
    // ratio.
    expect(faint.filter((pair) => pair.contrast < 4.5)).toEqual([]);
  },
);
