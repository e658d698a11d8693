/** A piece of text in one look. */

/** Between the tab stops that every document has, in points. */
export const USUAL_TAB_STEP = 35.4;

export interface TabStop {
  /** In points from the start of the line. */
  at: number;
  /** What fills the way there, if anything. */
  sign?: string;
  /** How much of the text behind the tab stands before the stop: half where it is centred, 1 where it ends there. */
  shareBefore?: number;
}

export interface StyledText {
  /** U+2028 stands for a line break inside the block. */
  text: string;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  /** Written in the colour of the paper: it can be copied and found, but not seen. */
  unseen?: boolean;
  /** The address the run links to. */
  link?: string;
  /** The text is one sign, repeated up to this place, in points from the start of the line. */
  fillTo?: number;
  /** The text is a blank that reaches to the next of these stops. */
  tabStops?: readonly TabStop[];
}

/** The same look and link, so that the two can be one run. */
export function sameStyle(a: StyledText, b: StyledText): boolean {
  const flags = ['bold', 'italic', 'underline', 'strike', 'unseen'] as const;
  const isApart = [a, b].some(({ fillTo, tabStops }) => fillTo !== undefined || tabStops);
  return !isApart && flags.every((flag) => !a[flag] === !b[flag]) && a.link === b.link;
}
