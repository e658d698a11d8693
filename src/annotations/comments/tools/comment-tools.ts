/** The twelve comment tools, and the colours and sizes they offer. */

import {
  Circle,
  Highlighter,
  type LucideIcon,
  MousePointer2,
  MoveUpRight,
  Pencil,
  Slash,
  Square,
  Stamp,
  StickyNote,
  Strikethrough,
  Type,
  Underline,
} from 'lucide-react';
import { forPointer } from '../../../ui/taps.ts';

/**
 * The store keeps one check for each of these names. A new setting therefore needs a check there
 * too, or the types do not fit.
 */
export type CommentSetting = 'highlight' | 'pen' | 'width' | 'fontSize' | 'fill' | 'opacity' | 'stamp';

/**
 * The general shape that the entries below are checked against. `id` is a plain string here; the
 * exact ids come from the list itself.
 */
interface CommentTool {
  id: string;
  label: string;
  icon: LucideIcon;
  /**
   * Left out for "select", where the panel then shows no hint.
   */
  hint?: string;
  /** What the panel offers while the tool is chosen. */
  settings: readonly CommentSetting[];
}

/**
 * Has no `fill`, as a line encloses no area. `as const` keeps the names literal, so that they fit
 * `CommentSetting`.
 */
const LINE = ['pen', 'width', 'opacity'] as const;
/**
 * Shared by rectangle and ellipse, the two tools for which `fill` has an effect.
 */
const SHAPE = ['pen', 'width', 'fill', 'opacity'] as const;

/** In the order of the grid. */
export const COMMENT_TOOLS = [
  { id: 'select', label: 'Auswählen', icon: MousePointer2, settings: [] },
  {
    id: 'highlight',
    label: 'Markieren',
    icon: Highlighter,
    settings: ['highlight'],
    hint: forPointer(
      'Text auswählen, um ihn zu markieren. Mit gedrückter Maus über freie Flächen zeichnet der Marker frei.',
      'Text gedrückt halten und auswählen, dann auf „Markieren“ tippen.',
    ),
  },
  {
    id: 'underline',
    label: 'Unterstreichen',
    icon: Underline,
    settings: ['pen'],
    hint: forPointer(
      'Text auswählen, um ihn zu unterstreichen.',
      'Text gedrückt halten und auswählen, dann auf „Unterstreichen“ tippen.',
    ),
  },
  {
    id: 'strike',
    label: 'Durchstreichen',
    icon: Strikethrough,
    settings: ['pen'],
    hint: forPointer(
      'Text auswählen, um ihn durchzustreichen.',
      'Text gedrückt halten und auswählen, dann auf „Durchstreichen“ tippen.',
    ),
  },
  {
    id: 'text',
    label: 'Textfeld',
    icon: Type,
    settings: ['pen', 'fontSize'],
    hint: forPointer('Auf die Seite klicken und schreiben.', 'Auf die Seite tippen und schreiben.'),
  },
  {
    id: 'ink',
    label: 'Zeichnen',
    icon: Pencil,
    settings: ['pen', 'width'],
    hint: forPointer(
      'Auf der Seite zeichnen. Jeder Strich wird eine Zeichnung.',
      'Mit einem Finger zeichnen. Jeder Strich wird eine Zeichnung. Zwei Finger verschieben die Seite.',
    ),
  },
  {
    id: 'note',
    label: 'Notiz',
    icon: StickyNote,
    settings: [],
    hint: forPointer(
      'Auf die Stelle klicken, an die die Notiz gehört.',
      'Auf die Stelle tippen, an die die Notiz gehört.',
    ),
  },
  {
    id: 'rect',
    label: 'Rechteck',
    icon: Square,
    settings: SHAPE,
    hint: forPointer(
      'Ein Rechteck aufziehen.',
      'Mit einem Finger ein Rechteck aufziehen. Zwei Finger verschieben die Seite.',
    ),
  },
  {
    id: 'ellipse',
    label: 'Ellipse',
    icon: Circle,
    settings: SHAPE,
    hint: forPointer(
      'Eine Ellipse aufziehen.',
      'Mit einem Finger eine Ellipse aufziehen. Zwei Finger verschieben die Seite.',
    ),
  },
  {
    id: 'line',
    label: 'Linie',
    icon: Slash,
    settings: LINE,
    hint: forPointer('Eine Linie ziehen.', 'Mit einem Finger eine Linie ziehen. Zwei Finger verschieben die Seite.'),
  },
  {
    id: 'arrow',
    label: 'Pfeil',
    icon: MoveUpRight,
    settings: LINE,
    hint: forPointer(
      'Einen Pfeil ziehen, die Spitze zeigt ans Ende.',
      'Mit einem Finger einen Pfeil ziehen, die Spitze zeigt ans Ende. Zwei Finger verschieben die Seite.',
    ),
  },
  {
    id: 'stamp',
    label: 'Stempel',
    icon: Stamp,
    settings: ['stamp'],
    hint: forPointer(
      'Einen Stempel wählen und auf die Seite klicken.',
      'Einen Stempel wählen und auf die Seite tippen.',
    ),
  },
] as const satisfies readonly CommentTool[];

/**
 * Derived from the list, so a new entry extends the type by itself. This works because `as const
 * satisfies` checks the entries without widening their ids to string.
 */
export type CommentToolId = (typeof COMMENT_TOOLS)[number]['id'];

/**
 * The assertion holds because `CommentToolId` is made of the ids in this very list. An id that
 * comes from storage or another untyped source would have to be checked first. The result has the
 * general type, so `hint` can be read for each tool, even where an entry has none.
 */
export function commentTool(id: CommentToolId): CommentTool {
  return COMMENT_TOOLS.find((tool) => tool.id === id)!;
}

/**
 * The first entry is the store's default, so changing the order changes the colour for people who
 * have none remembered.
 */
export const HIGHLIGHT_COLORS = [
  { label: 'Gelb', value: '#FFE14D' },
  { label: 'Grün', value: '#7BE38A' },
  { label: 'Blau', value: '#7CC4FF' },
  { label: 'Rosa', value: '#FF9ED2' },
  { label: 'Rot', value: '#FF6B6B' },
];

/**
 * The first entry is the default here as well. Remembered colours are checked for the form
 * "#rrggbb" and not against this list, so a colour taken out of it stays in use where it was
 * remembered.
 */
export const PEN_COLORS = [
  { label: 'Rot', value: '#D92D20' },
  { label: 'Blau', value: '#2341C4' },
  { label: 'Grün', value: '#067647' },
  { label: 'Orange', value: '#C4570A' },
  { label: 'Lila', value: '#7543D5' },
  { label: 'Schwarz', value: '#182236' },
];

/**
 * The values are text and are compared as such: a remembered "2" is accepted, the number 2 is not.
 * They become numbers only when a shape is written. The store's default is "2"; without that entry
 * here, the default width would fail its own check and not be remembered.
 */
export const LINE_WIDTHS = [
  { value: '1', label: 'Fein' },
  { value: '2', label: 'Mittel' },
  { value: '4', label: 'Kräftig' },
];

/**
 * Unlike the line widths, these values are numbers, and only the label is text: 12 gives the value
 * 12 and the label "12". A remembered "12" as text would be refused. The store's default of 12 has
 * to stay among them.
 */
export const FONT_SIZES = [10, 12, 16, 20, 28].map((value) => ({ value, label: String(value) }));
