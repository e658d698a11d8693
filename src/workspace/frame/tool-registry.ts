/** What can be opened in this program, filled at start by `tool-views.ts`. Whatever lists tools or dialogs asks here what there is. */

import type { ComponentType } from 'react';
import type { DialogId } from '../../ui/dialog-store.ts';
import { latePart, lateView } from '../../ui/late-view.tsx';
import type { OpenDocument } from '../documents/document-store.ts';

export interface ToolViewProps {
  /** Stays the same object while only the current page changes, so that scrolling draws no tool again. */
  doc: OpenDocument;
}

type Load<Props> = () => Promise<ComponentType<Props>>;

export interface ToolView {
  /** `main` takes the place of the whole viewer and brings its own way to close; `panel` stands beside the pages. */
  kind: 'main' | 'panel';
  View: ComponentType<ToolViewProps>;
}

/** By tool id. */
export const TOOL_VIEWS: Record<string, ToolView> = {};

/** By the id that `dialogStore.open` takes. */
export const DIALOG_VIEWS: Partial<Record<DialogId, ComponentType<object>>> = {};

/** Small things in the top bar that show themselves only when they have something to say. */
export const HEADER_VIEWS: ComponentType<object>[] = [];

/** Bars between the toolbar and the pages that show themselves only for documents they have something to say about. */
export const STATUS_BARS: ComponentType<ToolViewProps>[] = [];

export const PROPERTY_SECTIONS: Record<'belowForm' | 'checks', ComponentType<ToolViewProps>[]> = {
  belowForm: [],
  checks: [],
};

export function toolPanel(tool: string, load: Load<ToolViewProps>): void {
  TOOL_VIEWS[tool] = { kind: 'panel', View: lateView(load) };
}

export function toolMainView(tool: string, load: Load<ToolViewProps>): void {
  TOOL_VIEWS[tool] = { kind: 'main', View: lateView(load) };
}

export function globalDialog(id: DialogId, load: Load<object>): void {
  DIALOG_VIEWS[id] = lateView(load);
}

export function headerView(load: Load<object>): void {
  HEADER_VIEWS.push(latePart(load));
}

export function statusBar(load: Load<ToolViewProps>): void {
  STATUS_BARS.push(latePart(load));
}

export function propertySection(place: keyof typeof PROPERTY_SECTIONS, load: Load<ToolViewProps>): void {
  PROPERTY_SECTIONS[place].push(latePart(load));
}
