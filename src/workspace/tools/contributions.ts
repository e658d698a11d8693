/**
 * What a tool folder can bring to the program. Each has one `contributions.ts` with such a record, and the frame lists
 * these once. Every entry is a function that imports its code, so the first screen carries none of it.
 */

import type { ComponentType } from 'react';
import type { DialogId } from '../../ui/dialog-store.ts';
import type { OpenDocument } from '../documents/document-store.ts';
import type { Converters } from '../files/converters.ts';
import type { SidebarPanelId, ToolId } from './tool-id.ts';

export interface DocumentProps {
  /** Stays the same object while only the current page changes, so that scrolling draws no tool again. */
  doc: OpenDocument;
}

export interface ViewPartProps {
  documentId: string;
  /** Equal to `documentId` for the main view. Reach the live viewer with `getViewer(viewId)`. */
  viewId: string;
}

/** Sections of the properties panel, from top to bottom. */
export const PROPERTY_SECTIONS = {
  belowForm: ['protectionLevel'],
  checks: ['pdfa', 'prepress', 'evidence'],
} as const;

/** Sections of the settings dialog by the page they stand on, from top to bottom. */
export const SETTINGS_PLACES = { trust: ['trustList', 'sharingPolicy'], program: ['desktop'] } as const;

type NameIn<Places extends Record<string, readonly string[]>> = Places[keyof Places][number];

/** Places that hold one view per name, with what the views are given. */
export interface NamedPlaces {
  /** Stand beside the pages. */
  panels: Record<ToolId, DocumentProps>;
  /** Take the place of the whole viewer and bring their own way to close. */
  mainViews: Record<ToolId, DocumentProps>;
  /** Opened by `dialogStore.open`. */
  dialogs: Record<DialogId, object>;
  sidebarPanels: Record<SidebarPanelId, DocumentProps>;
  propertySections: Record<NameIn<typeof PROPERTY_SECTIONS>, DocumentProps>;
  settingsSections: Record<NameIn<typeof SETTINGS_PLACES>, object>;
  /** At the end of the edit panel. */
  editSections: { links: DocumentProps };
  toolbarParts: {
    /** The toggle that shows the fillable places. */
    slots: { documentId: string };
    /** The dialog behind "Weitergeben …". */
    share: { documentId: string; onClose: () => void };
  };
}

/** Places that hold any number of views, in the order in which the frame lists the tools. */
export interface ListPlaces {
  /** In the top bar; they show themselves only when they have something to say. */
  headerParts: object;
  /** Between the toolbar and the pages; they show themselves only for documents they have something to say about. */
  statusBars: DocumentProps;
  /** Mounted beside the pages of a document's main view once these are shown. May draw nothing and only listen. */
  mainViewParts: ViewPartProps;
  /** The same for both views of a split window. */
  everyViewParts: ViewPartProps;
}

export type LoadView<Props> = () => Promise<ComponentType<Props>>;

export type Contributions = {
  [Place in keyof NamedPlaces]?: { [Name in keyof NamedPlaces[Place]]?: LoadView<NamedPlaces[Place][Name]> };
} & { [Place in keyof ListPlaces]?: LoadView<ListPlaces[Place]>[] } & {
  /** For opening and saving files of other kinds. */
  converters?: Partial<Converters>;
  /** By the names of their records: loads what registers an editor, whose text has come back after a crash. */
  draftEditors?: Record<string, () => Promise<unknown>>;
};
