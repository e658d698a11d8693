/** What can be opened in this program, filled at start by `tool-views.ts`. Whatever lists tools or dialogs asks here what there is. */

import { type ComponentType, type LazyExoticComponent, lazy } from 'react';
import type { DialogId } from '../../ui/dialog-store.ts';
import type { OpenDocument } from '../documents/document-store.ts';

export interface ToolViewProps {
  /** Stays the same object while only the current page changes, so that scrolling draws no tool again. */
  doc: OpenDocument;
}

type Load<Props> = () => Promise<ComponentType<Props>>;
type LazyView<Props> = LazyExoticComponent<ComponentType<Props>>;

const lazyView = <Props>(load: Load<Props>): LazyView<Props> => lazy(async () => ({ default: await load() }));

export interface ToolView {
  /** `main` takes the place of the whole viewer and brings its own way to close; `panel` stands beside the pages. */
  kind: 'main' | 'panel';
  View: LazyView<ToolViewProps>;
}

/** By tool id. */
export const TOOL_VIEWS: Record<string, ToolView> = {};

/** By the id that `dialogStore.open` takes. */
export const DIALOG_VIEWS: Partial<Record<DialogId, LazyView<object>>> = {};

/** Small things in the top bar that show themselves only when they have something to say. */
export const HEADER_VIEWS: LazyView<object>[] = [];

/** Bars between the toolbar and the pages that show themselves only for documents they have something to say about. */
export const STATUS_BARS: LazyView<ToolViewProps>[] = [];

export const PROPERTY_SECTIONS: Record<'belowForm' | 'checks', LazyView<ToolViewProps>[]> = {
  belowForm: [],
  checks: [],
};

export function toolPanel(tool: string, load: Load<ToolViewProps>): void {
  TOOL_VIEWS[tool] = { kind: 'panel', View: lazyView(load) };
}

export function toolMainView(tool: string, load: Load<ToolViewProps>): void {
  TOOL_VIEWS[tool] = { kind: 'main', View: lazyView(load) };
}

export function globalDialog(id: DialogId, load: Load<object>): void {
  DIALOG_VIEWS[id] = lazyView(load);
}

export function headerView(load: Load<object>): void {
  HEADER_VIEWS.push(lazyView(load));
}

export function statusBar(load: Load<ToolViewProps>): void {
  STATUS_BARS.push(lazyView(load));
}

export function propertySection(place: keyof typeof PROPERTY_SECTIONS, load: Load<ToolViewProps>): void {
  PROPERTY_SECTIONS[place].push(lazyView(load));
}
