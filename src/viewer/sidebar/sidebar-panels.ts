/** The panels of the sidebar. Tools contribute most of their contents. */

import {
  Bookmark,
  Files,
  History,
  Layers,
  type LucideIcon,
  MessageSquareText,
  Paperclip,
  Search,
  Shapes,
  Signature,
} from 'lucide-react';
import type { SidebarPanelId } from '../../workspace/tools/tool-id.ts';

/**
 * With "as const satisfies" below, the list is checked against this shape but keeps its literal
 * types. An entry without a shortcut therefore has no such property in its type, and readers must
 * test with "in" first.
 */
export interface SidebarPanel {
  id: SidebarPanelId;
  label: string;
  Icon: LucideIcon;
  /**
   * Only text for display; nothing in this module binds the key.
   */
  shortcut?: string;
}

/** In the order of the rail. */
export const SIDEBAR_PANELS = [
  { id: 'thumbnails', label: 'Seiten', Icon: Files, shortcut: 'F4' },
  { id: 'outline', label: 'Lesezeichen', Icon: Bookmark },
  { id: 'search', label: 'Suchen', Icon: Search, shortcut: 'Strg+F' },
  { id: 'comments', label: 'Kommentare', Icon: MessageSquareText },
  { id: 'elements', label: 'Elemente', Icon: Shapes },
  { id: 'attachments', label: 'Anlagen', Icon: Paperclip },
  { id: 'layers', label: 'Ebenen', Icon: Layers },
  { id: 'signatures', label: 'Signaturen', Icon: Signature },
  { id: 'versions', label: 'Versionen', Icon: History },
] as const satisfies readonly SidebarPanel[];
