/** Remembers where the window stood, and fits that to the displays that are there now. */

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** Screen pixels. */
export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The window's place when it is neither maximised nor minimised. */
interface WindowState {
  /** Missing: the window stands in the middle. */
  x?: number;
  y?: number;
  width: number;
  height: number;
  maximized: boolean;
}

export const MIN_WIDTH = 720;
export const MIN_HEIGHT = 520;
const DEFAULT_WINDOW_STATE: WindowState = { width: 1440, height: 900, maximized: false };

const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high);

const contains = (area: Area, x: number, y: number) =>
  x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height;

/** Takes whatever was stored. The first work area is the primary display's. */
export function clampToDisplays(stored: Partial<Record<keyof WindowState, unknown>>, workAreas: Area[]): WindowState {
  const number = (value: unknown) => (Number.isFinite(value) ? (value as number) : undefined);
  const width = number(stored.width) ?? DEFAULT_WINDOW_STATE.width;
  const height = number(stored.height) ?? DEFAULT_WINDOW_STATE.height;
  const maximized = stored.maximized === true;
  if (workAreas.length === 0) {
    return { width: Math.max(MIN_WIDTH, width), height: Math.max(MIN_HEIGHT, height), maximized };
  }

  const x = number(stored.x);
  const y = number(stored.y);
  const placed = x !== undefined && y !== undefined;
  const around = placed && workAreas.find((area) => contains(area, x + width / 2, y + height / 2));
  const home = around || workAreas[0];
  const size = {
    width: Math.min(Math.max(width, MIN_WIDTH), home.width),
    height: Math.min(Math.max(height, MIN_HEIGHT), home.height),
  };
  const space = { x: home.width - size.width, y: home.height - size.height };
  const place = around
    ? { x: clamp(x!, home.x, home.x + space.x), y: clamp(y!, home.y, home.y + space.y) }
    : { x: home.x + space.x / 2, y: home.y + space.y / 2 };
  return { x: Math.round(place.x), y: Math.round(place.y), ...size, maximized };
}

/** The default place when there is no readable record. */
export function readWindowState(file: string): Partial<Record<keyof WindowState, unknown>> {
  try {
    const stored: unknown = JSON.parse(readFileSync(file, 'utf8'));
    if (stored && typeof stored === 'object' && !Array.isArray(stored)) return stored;
  } catch {
    // The first start, or a damaged file.
  }
  return DEFAULT_WINDOW_STATE;
}

/** At once, since the program may end right after. A window that opens elsewhere next time is no reason to complain. */
export function writeWindowState(file: string, { x, y, width, height, maximized }: WindowState): void {
  try {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, `${JSON.stringify({ x, y, width, height, maximized }, null, 2)}\n`);
  } catch {}
}
