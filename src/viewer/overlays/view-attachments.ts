/** What tools draw into every document view. They register here at start; the page view mounts them beside its pages. */

import type { ComponentType } from 'react';
import { createStore } from '../../ui/create-store.ts';
import { latePart } from '../../ui/late-view.tsx';

export interface ViewAttachmentProps {
  documentId: string;
  /** Equal to `documentId` for the main view. Reach the live viewer with `getViewer(viewId)`. */
  viewId: string;
}

interface ViewAttachment {
  id: string;
  Component: ComponentType<ViewAttachmentProps>;
  /** Leaves the second view of a split window alone. */
  mainViewOnly: boolean;
}

export const viewAttachmentStore = createStore<{ attachments: ViewAttachment[] }>(() => ({ attachments: [] }));

/**
 * Adds a component to every document view. It is loaded when the first view has shown its pages, mounted once per view,
 * and may render nothing and only listen. Registering an id again replaces the earlier component.
 */
export function attachToViews(
  id: string,
  load: () => Promise<ComponentType<ViewAttachmentProps>>,
  { mainViewOnly = false } = {},
): void {
  const Component = latePart(load);
  viewAttachmentStore.setState(({ attachments }) => ({
    attachments: [...attachments.filter((attachment) => attachment.id !== id), { id, Component, mainViewOnly }],
  }));
}
