/** The formatting toolbar in use, so that a side panel can show the same controls for the same text. */

import { type RefObject, useEffect, useRef } from 'react';
import type { FontFamily } from '../../pdf/fonts/standard-fonts.ts';
import { createStore } from '../../ui/create-store.ts';
import type { BoxAlignment } from '../rich-text/editor-keys.ts';
import type { RichTextHandle } from '../rich-text/editor-operations.ts';

export interface FormatToolbarProps {
  editor: RefObject<RichTextHandle | null>;
  /** The callbacks change the look of the whole text; they are used while nothing is selected. */
  onBold?: () => void;
  onItalic?: () => void;
  onSize?: (step: number) => void;
  onColor?: (hex: string) => void;
  onFamily?: (family: FontFamily) => void;
  /** "#rrggbb" */
  color: string;
  align?: BoxAlignment;
  onAlign?: (alignment: BoxAlignment) => void;
  variant?: 'bar' | 'panel';
}

interface TextToolbarState {
  /** What the toolbar works with; null while no text is being edited. */
  text: FormatToolbarProps | null;
  /** Number of the toolbar that wrote it. */
  owner: number;
}

export const textToolbarStore = createStore<TextToolbarState>(() => ({ text: null, owner: 0 }));

let toolbars = 0;

/** View hook: announces the toolbar's properties after every drawing and withdraws them when it goes. */
export function usePublishedToolbar(text: FormatToolbarProps, isPublished: boolean): void {
  const number = useRef(0);
  useEffect(() => {
    if (!isPublished) return;
    number.current ||= ++toolbars;
    textToolbarStore.setState({ text, owner: number.current });
  });
  useEffect(
    () => () => {
      if (textToolbarStore.getState().owner === number.current) textToolbarStore.setState({ text: null, owner: 0 });
    },
    [],
  );
}
