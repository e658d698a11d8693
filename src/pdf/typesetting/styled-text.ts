/** A piece of text in one look. */

export interface StyledText {
  /** U+2028 stands for a line break inside the block. */
  text: string;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  /** The address the run links to. */
  link?: string;
  /** The text is one sign, repeated up to this place, in points from the start of the line. */
  fillTo?: number;
}

/** The same look and link, so that the two can be one run. */
export function sameStyle(a: StyledText, b: StyledText): boolean {
  const flags = ['bold', 'italic', 'underline', 'strike'] as const;
  const isFilled = a.fillTo !== undefined || b.fillTo !== undefined;
  return !isFilled && flags.every((flag) => !a[flag] === !b[flag]) && a.link === b.link;
}
