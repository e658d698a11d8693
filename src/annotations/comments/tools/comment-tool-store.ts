/** The comment tool in hand, for all documents. Its settings are remembered for the next start, the tool is not. */

import { createStore } from '../../../ui/create-store.ts';
import { readRemembered, writeRemembered } from '../../../workspace/settings/remembered-choice.ts';
import { STAMP_PRESETS } from '../../builders/stamps.ts';
import {
  type CommentSetting,
  type CommentToolId,
  FONT_SIZES,
  HIGHLIGHT_COLORS,
  LINE_WIDTHS,
  PEN_COLORS,
} from './comment-tools.ts';

const KEY = 'comment';

export interface CommentToolValues {
  tool: CommentToolId;
  /** "#rrggbb", like `pen`. */
  highlight: string;
  pen: string;
  /** Points, as text. */
  width: string;
  stamp: string;
  fontSize: number;
  fill: boolean;
  /** 0.2 to 1 */
  opacity: number;
}

const DEFAULTS: CommentToolValues = {
  tool: 'select',
  highlight: HIGHLIGHT_COLORS[0].value,
  pen: PEN_COLORS[0].value,
  width: '2',
  stamp: 'Approved',
  fontSize: 12,
  fill: false,
  opacity: 1,
};

const isColor = (value: unknown) => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);

/** What is stored ends up in documents, so each field is taken only when it is one that could have been chosen. */
const CHECKS: Record<CommentSetting, (value: unknown) => boolean> = {
  highlight: isColor,
  pen: isColor,
  width: (stored) => LINE_WIDTHS.some(({ value }) => value === stored),
  stamp: (stored) => STAMP_PRESETS.some(({ id }) => id === stored),
  fontSize: (stored) => FONT_SIZES.some(({ value }) => value === stored),
  fill: (stored) => typeof stored === 'boolean',
  opacity: (stored) => typeof stored === 'number' && stored >= 0.2 && stored <= 1,
};

function settingsIn(record: Partial<CommentToolValues> | null): Partial<CommentToolValues> {
  const fields = (Object.keys(CHECKS) as CommentSetting[]).filter((field) => CHECKS[field](record?.[field]));
  return Object.fromEntries(fields.map((field) => [field, record?.[field]]));
}

export const commentToolStore = createStore<CommentToolValues & { set: (patch: Partial<CommentToolValues>) => void }>(
  (set, get) => ({
    ...DEFAULTS,
    ...settingsIn(readRemembered(KEY, null)),
    set: (patch) => {
      set(patch);
      writeRemembered(KEY, settingsIn(get()));
    },
  }),
);
