/** The toolbar's controls that belong to a tool. Tools hand them in at start; a place that nobody fills stays empty. */

import { type ComponentType, type LazyExoticComponent, lazy } from 'react';
import { createStore } from '../../ui/create-store.ts';

export interface ToolbarButtonProps {
  documentId: string;
}

export interface ToolbarDialogProps {
  documentId: string;
  onClose: () => void;
}

interface ToolbarParts {
  /** The toggle that shows the fillable places. */
  slots: ComponentType<ToolbarButtonProps>;
  readAloud: ComponentType<ToolbarButtonProps>;
  /** The dialog behind "Weitergeben …". */
  share: ComponentType<ToolbarDialogProps>;
}

type Filled = { [Place in keyof ToolbarParts]?: LazyExoticComponent<ToolbarParts[Place]> };

export const toolbarPartStore = createStore<Filled>(() => ({}));

export function fillToolbarPart<Place extends keyof ToolbarParts>(
  place: Place,
  load: () => Promise<ToolbarParts[Place]>,
): void {
  toolbarPartStore.setState({ [place]: lazy(async () => ({ default: await load() })) });
}
