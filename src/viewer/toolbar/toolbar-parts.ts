/** The toolbar's controls that belong to a tool. Tools hand them in at start; a place that nobody fills stays empty. */

import type { ComponentType } from 'react';
import { createStore } from '../../ui/create-store.ts';
import { latePart } from '../../ui/late-view.tsx';

export interface ToolbarButtonProps {
  documentId: string;
}

export interface ToolbarDialogProps {
  documentId: string;
  onClose: () => void;
}

/** What each place hands to its component. */
interface ToolbarParts {
  /** The toggle that shows the fillable places. */
  slots: ToolbarButtonProps;
  readAloud: ToolbarButtonProps;
  /** The dialog behind "Weitergeben …". */
  share: ToolbarDialogProps;
}

type Filled = { [Place in keyof ToolbarParts]?: ComponentType<ToolbarParts[Place]> };

export const toolbarPartStore = createStore<Filled>(() => ({}));

export function fillToolbarPart<Place extends keyof ToolbarParts>(
  place: Place,
  load: () => Promise<ComponentType<ToolbarParts[Place]>>,
): void {
  toolbarPartStore.setState({ [place]: latePart(load) });
}
