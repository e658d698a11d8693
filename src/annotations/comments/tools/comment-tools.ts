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

export type CommentSetting = 'highlight' | 'pen' | 'width' | 'fontSize' | 'fill' | 'opacity' | 'stamp';

interface CommentTool {
  id: string;
  label: string;
  icon: LucideIcon;
  hint?: string;
  /** What the panel offers while the tool is chosen. */
  settings: readonly CommentSetting[];
}

const LINE = ['pen', 'width', 'opacity'] as const;
const SHAPE = ['pen', 'width', 'fill', 'opacity'] as const;

/** In the order of the grid. */
export const COMMENT_TOOLS = [
  { id: 'select', label: 'Auswählen', icon: MousePointer2, settings: [] },
  {
    id: 'highlight',
    label: 'Markieren',
    icon: Highlighter,
    settings: ['highlight'],
    hint: 'Text auswählen, um ihn zu markieren. Mit gedrückter Maus über freie Flächen zeichnet der Marker frei.',
  },
  {
    id: 'underline',
    label: 'Unterstreichen',
    icon: Underline,
    settings: ['pen'],
    hint: 'Text auswählen, um ihn zu unterstreichen.',
  },
  {
    id: 'strike',
    label: 'Durchstreichen',
    icon: Strikethrough,
    settings: ['pen'],
    hint: 'Text auswählen, um ihn durchzustreichen.',
  },
  {
    id: 'text',
    label: 'Textfeld',
    icon: Type,
    settings: ['pen', 'fontSize'],
    hint: 'Auf die Seite klicken und schreiben.',
  },
  {
    id: 'ink',
    label: 'Zeichnen',
    icon: Pencil,
    settings: ['pen', 'width'],
    hint: 'Auf der Seite zeichnen. Jeder Strich wird eine Zeichnung.',
  },
  {
    id: 'note',
    label: 'Notiz',
    icon: StickyNote,
    settings: [],
    hint: 'Auf die Stelle klicken, an die die Notiz gehört.',
  },
  { id: 'rect', label: 'Rechteck', icon: Square, settings: SHAPE, hint: 'Ein Rechteck aufziehen.' },
  { id: 'ellipse', label: 'Ellipse', icon: Circle, settings: SHAPE, hint: 'Eine Ellipse aufziehen.' },
  { id: 'line', label: 'Linie', icon: Slash, settings: LINE, hint: 'Eine Linie ziehen.' },
  {
    id: 'arrow',
    label: 'Pfeil',
    icon: MoveUpRight,
    settings: LINE,
    hint: 'Einen Pfeil ziehen, die Spitze zeigt ans Ende.',
  },
  {
    id: 'stamp',
    label: 'Stempel',
    icon: Stamp,
    settings: ['stamp'],
    hint: 'Einen Stempel wählen und auf die Seite klicken.',
  },
] as const satisfies readonly CommentTool[];

export type CommentToolId = (typeof COMMENT_TOOLS)[number]['id'];

export function commentTool(id: CommentToolId): CommentTool {
  return COMMENT_TOOLS.find((tool) => tool.id === id)!;
}

export const HIGHLIGHT_COLORS = [
  { label: 'Gelb', value: '#FFE14D' },
  { label: 'Grün', value: '#7BE38A' },
  { label: 'Blau', value: '#7CC4FF' },
  { label: 'Rosa', value: '#FF9ED2' },
  { label: 'Rot', value: '#FF6B6B' },
];

export const PEN_COLORS = [
  { label: 'Rot', value: '#D92D20' },
  { label: 'Blau', value: '#2341C4' },
  { label: 'Grün', value: '#067647' },
  { label: 'Orange', value: '#C4570A' },
  { label: 'Lila', value: '#7543D5' },
  { label: 'Schwarz', value: '#182236' },
];

export const LINE_WIDTHS = [
  { value: '1', label: 'Fein' },
  { value: '2', label: 'Mittel' },
  { value: '4', label: 'Kräftig' },
];

export const FONT_SIZES = [10, 12, 16, 20, 28].map((value) => ({ value, label: String(value) }));
