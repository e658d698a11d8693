/**
 * The engine never wraps what is written in a text box: a long comment would run off the page, and jump to its left
 * edge when it is finished. Here a line ends before the page does, and what grows beyond moves in while it is written.
 */

import { changeTextBoxes } from './text-box-type.ts';

interface TextBox {
  /** Set for one that the file already has. */
  annotationElementId: string | null;
  div: HTMLElement | null;
  editorDiv?: HTMLElement;
  isAttachedToDOM: boolean;
  /** All four are parts of the page; the size is none before the first text is taken. */
  x: number;
  y: number;
  width: number | null;
  height: number | null;
  rotation: number;
  parentRotation: number;
  /** Pixels. */
  parentDimensions: [width: number, height: number];
  /** Points. */
  pageDimensions: [width: number, height: number];
  fixAndSetPosition: (rotation?: number) => void;
  editorDivInput: (event: Event) => void;
}

/** Points between the box's own edge and its text. */
const PADDING = 3;
/** Points between the text and the edge of the page. */
const MARGIN = 7;
/** Lines that the file already has stay whole, though their letters may be a little wider here. */
const MARGIN_OF_KEPT = 3;
/** In text sizes. Closer to the edge, a box moves in rather than getting narrower. */
const NARROWEST = 8;

/** From where the box begins to the page's edge, as its text runs. */
function roomOf({ x, y, rotation, pageDimensions: [width, height] }: TextBox): number {
  return { 0: (1 - x) * width, 90: y * height, 180: x * width, 270: (1 - y) * height }[rotation] ?? width;
}

function wrapAtEdge(box: TextBox): boolean {
  const { div, editorDiv } = box;
  if (!div || !editorDiv) return false;
  const margin = box.annotationElementId ? MARGIN_OF_KEPT : MARGIN;
  const room = `max(${NARROWEST}em, ${(roomOf(box) - PADDING - margin).toFixed(1)}px * var(--total-scale-factor))`;
  if (editorDiv.style.getPropertyValue('--room') === room) return false;
  editorDiv.style.setProperty('--room', room);
  return true;
}

function sizeShown({ div, rotation, parentRotation, parentDimensions }: TextBox): { width: number; height: number } {
  const shown = div!.getBoundingClientRect();
  const size = [shown.width, shown.height];
  if (rotation % 180 !== parentRotation % 180) size.reverse();
  return { width: size[0] / parentDimensions[0], height: size[1] / parentDimensions[1] };
}

/** Those of the file whose size is that of their text. */
const measured = new WeakSet<TextBox>();

/**
 * One that the file already has comes with the size of its frame and of the line to what it is about. Near the edge of the
 * page its text would move in by as much, and take both along once a word changes.
 */
function placeKept(box: TextBox, place: () => void): void {
  const { width, height } = box;
  Object.assign(box, box.isAttachedToDOM ? sizeShown(box) : { width: 0, height: 0 });
  place();
  if (box.isAttachedToDOM && box.width) measured.add(box);
  else Object.assign(box, { width, height });
}

/** Has to be called before the first page is there. */
export function wrapTextBoxes(): void {
  changeTextBoxes<TextBox>((prototype) => {
    const { fixAndSetPosition, editorDivInput } = prototype;
    prototype.fixAndSetPosition = function (rotation) {
      const place = () => fixAndSetPosition.call(this, rotation);
      if (this.annotationElementId && !measured.has(this)) placeKept(this, place);
      else place();
      if (!wrapAtEdge(this) || !this.width || !this.isAttachedToDOM) return;
      const size = sizeShown(this);
      if (!size.width) return;
      Object.assign(this, size);
      fixAndSetPosition.call(this, rotation);
    };
    prototype.editorDivInput = function (event) {
      editorDivInput.call(this, event);
      const { width, height } = this;
      Object.assign(this, sizeShown(this));
      fixAndSetPosition.call(this);
      Object.assign(this, { width, height });
    };
  });
}
