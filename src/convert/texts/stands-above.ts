/** Whether people see a text box above the text that it is anchored to, so that it is read first. */

/** In points, of an empty paragraph in the usual size. */
export const LINE_HEIGHT = 15;

interface PlacedBox {
  top: number;
  height: number;
  /** No words stand beside it. */
  isAcross: boolean;
}

/** `text` is where the text would begin without the box, in points downwards from the same place. */
export const standsAbove = ({ top, height, isAcross }: PlacedBox, text: number): boolean =>
  top + height / 2 < text || (isAcross && top < text + LINE_HEIGHT / 2 && top + height > text);
