/** The panels of the sidebar. Their contents register here at start and load when first opened. */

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
import type { ComponentType } from 'react';
import { createStore } from '../../ui/create-store.ts';
import { latePart } from '../../ui/late-view.tsx';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';

export interface SidebarPanel {
  id: string;
  label: string;
  Icon: LucideIcon;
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

export type SidebarPanelId = (typeof SIDEBAR_PANELS)[number]['id'];

export interface SidebarPanelProps {
  /** Stays the same object while only the document's current page changes, so that scrolling draws no panel again. */
  doc: OpenDocument;
}

type PanelComponent = ComponentType<SidebarPanelProps>;

export const panelContentStore = createStore<{ contents: Partial<Record<SidebarPanelId, PanelComponent>> }>(() => ({
  contents: {},
}));

/** Gives a panel its content. A panel without content is not shown in the rail. */
export function registerSidebarPanel(id: SidebarPanelId, load: () => Promise<ComponentType<SidebarPanelProps>>): void {
  const Content = latePart(load);
  panelContentStore.setState(({ contents }) => ({ contents: { ...contents, [id]: Content } }));
}
