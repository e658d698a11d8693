/** Draws slides, one page each, with every text, picture and table at its place. */

import { concatTransformationMatrix, popGraphicsState, pushGraphicsState } from '@cantoo/pdf-lib';
import { breathe } from '../../pdf/pause.ts';
import { rounded } from '../../pdf/typesetting/page-ink.ts';
import type { Slide, SlideBox, SlideDeck, SlideItem } from '../flow-document.ts';
import type { Gaps } from '../gaps.ts';
import { drawFigure, numberPages, startLayout } from './document-parts.ts';
import { addNode, type FlowLayout, type StructNode } from './flow-layout.ts';
import { drawTable } from './flow-table.ts';
import { drawLabel, labelRoom } from './labels.ts';
import { writeStructureTree } from './structure-tree.ts';
import { drawGround } from './text-over-pictures.ts';

type TextItem = SlideItem & { kind: 'text' };

/** Kept free for the slide's number. */
const FOOT = 22;
/**
 * The usual scales end here. Only text that would still run out of its room is made smaller, down
 * to about SMALLEST_ON_SLIDE.
 */
const SMALLEST_SCALE = 0.5;
const SCALE_STEP = 0.05;
const SMALLEST_ON_SLIDE = 0.1;
/** In points, kept free at the lower edge. */
const SLIDE_EDGE = 6;

/**
 * Breaks the text at this scale with the same indents as drawText. A paragraph counts as at least
 * one line, so two lines of 20 points take 2 * 24 + 6 = 54 points at full scale.
 */
function heightAt(layout: FlowLayout, { box, paragraphs, title }: TextItem, scale: number): number {
  return paragraphs.reduce((height, { runs, size, level, bullet }) => {
    const scaled = size * scale;
    const indent = level * scaled * 1.2 + labelRoom(layout, bullet, scaled);
    const lines = layout.lines(layout.tokens(runs, scaled, title), box.w - indent, scaled).length;
    return height + Math.max(1, lines) * scaled * 1.2 + scaled * 0.3;
  }, 0);
}

/** In letters. Long addresses may break. */
const LONGEST_WORD = 25;

/** Else "Umsetzung" ends in a line with nothing but its "g". */
function cutsWords(layout: FlowLayout, { box, paragraphs, title }: TextItem, scale: number): boolean {
  // One point too much is tolerated. Words of more than 25 letters don't count, or a single long
  // address would shrink the whole text.
  return paragraphs.some(({ runs, size, level, bullet }) => {
    const scaled = size * scale;
    const room = box.w - level * scaled * 1.2 - labelRoom(layout, bullet, scaled);
    return layout
      .tokens(runs, scaled, title)
      .some(({ text, width }) => width > room + 1 && text.length <= LONGEST_WORD);
  });
}

/** Text may run past its box where PowerPoint lets it, but what runs past the slide is lost. */
function scaleOnSlide(layout: FlowLayout, item: TextItem): number {
  // Needs layout.y at the top of the box, as drawItem sets it: what lies between there and the
  // slide's edge is the room. Shrunk text has to stay within its box.
  const room = item.shrunk ? item.box.h : Math.max(item.box.h, layout.y - SLIDE_EDGE);
  let scale = SMALLEST_SCALE;
  // Turned text keeps half its size, since its distance to the lower edge is measured as if it
  // stood upright.
  while (!item.turned && scale > SMALLEST_ON_SLIDE && heightAt(layout, item, scale) > room) scale *= 1 - SCALE_STEP;
  return scale;
}

/** The largest scale at which the text fits its box, or the smallest there is. */
function fittingScale(layout: FlowLayout, item: TextItem): number {
  for (let step = 0; ; step++) {
    // Counted from the step and not subtracted each time, so that rounding errors don't add up.
    // Ten scales are tried, from 1 to 0.55; the next one, 0.5, goes to scaleOnSlide.
    const scale = 1 - step * SCALE_STEP;
    if (scale <= SMALLEST_SCALE) return scaleOnSlide(layout, item);
    if (heightAt(layout, item, scale) <= item.box.h + 2 && !cutsWords(layout, item, scale)) return scale;
  }
}

function drawText(layout: FlowLayout, parent: StructNode, item: TextItem, pictures: readonly SlideBox[]): void {
  const { box, title } = item;
  const scale = fittingScale(layout, item);
  const height = heightAt(layout, item, scale);
  // Never negative, so text taller than its box begins at the top. In a box of 100 points, text of
  // 60 moves down by 20 when centred and by 40 at the bottom.
  const free = Math.max(0, box.h - height);
  if (item.anchor) layout.y -= item.anchor === 'center' ? free / 2 : free;
  drawGround(layout, item, scale, height, pictures);
  let list: StructNode | undefined;
  for (const { runs, size, level, bullet, align } of item.paragraphs) {
    const scaled = size * scale;
    const leading = scaled * 1.2;
    const indent = level * scaled * 1.2;
    if (bullet) {
      // Bulleted paragraphs in a row share one list; a paragraph without a bullet ends it.
      list ??= addNode(parent, 'L');
      const entry = addNode(list, 'LI');
      const label = addNode(entry, 'Lbl');
      const gap = labelRoom(layout, bullet, scaled);
      // The label goes first, while y is still at the top of the entry; setting the text moves y
      // down.
      layout.marked(label, 'Lbl', () => drawLabel(layout, bullet, scaled, box.x + indent, layout.y - scaled));
      const options = { x: box.x + indent + gap, width: box.w - indent - gap, leading };
      layout.text(runs, scaled, addNode(entry, 'LBody'), 'LBody', options);
    } else {
      list = undefined;
      // An empty paragraph takes up a line but gets no tag, so that nothing empty is left in the
      // structure tree.
      if (runs.length === 0) {
        layout.y -= leading;
        continue;
      }
      const tag = title ? 'H1' : 'P';
      const options = { x: box.x + indent, width: box.w - indent, leading, align, bold: title };
      layout.text(runs, scaled, addNode(parent, tag), tag, options);
    }
    layout.y -= scaled * 0.3;
  }
}

/** Links are left out, since their places on the page can't be turned. */
function drawTurnedText(layout: FlowLayout, parent: StructNode, item: TextItem, degrees: number): void {
  // Negated because positive angles turn counterclockwise in PDF, where y grows upwards.
  const angle = (-degrees * Math.PI) / 180;
  const { x, y, w, h } = item.box;
  // The centre of the box, with y counted from the lower edge. On a slide 540 points high, a box
  // at y 100 with a height of 80 has its middle at 400.
  const [left, middle] = [x + w / 2, layout.size[1] - y - h / 2];
  const [cosine, sine] = [Math.cos(angle), Math.sin(angle)].map(rounded);
  const paragraphs = item.paragraphs.map((paragraph) => ({
    ...paragraph,
    runs: paragraph.runs.map(({ link, ...run }) => run),
  }));
  // The last matrix acts on the text first: the centre moves to the origin, the text is turned,
  // and the centre moves back. The saved state has to be restored after the text, or everything
  // that follows would be turned too.
  layout.draw(
    pushGraphicsState(),
    concatTransformationMatrix(1, 0, 0, 1, rounded(left), rounded(middle)),
    concatTransformationMatrix(cosine, sine, -sine, cosine, 0, 0),
    concatTransformationMatrix(1, 0, 0, 1, rounded(-left), rounded(-middle)),
  );
  drawText(layout, parent, { ...item, paragraphs }, []);
  layout.draw(popGraphicsState());
}

/** `pictures` are the places that pictures have taken on the slide so far. */
async function drawItem(layout: FlowLayout, parent: StructNode, item: SlideItem, pictures: SlideBox[]): Promise<void> {
  await breathe();
  const { x, y, w, h } = item.box;
  // Boxes count from the top of the slide, the page from its bottom. Each item sets y anew, so
  // where the one before ended doesn't matter.
  const top = layout.size[1] - y;
  layout.y = top;
  if (item.kind === 'text' && item.turned) drawTurnedText(layout, parent, item, item.turned);
  else if (item.kind === 'text') drawText(layout, parent, item, pictures);
  else if (item.kind === 'table') {
    // A finite height makes the table shrink until its rows fit. It ends above the slide's number,
    // but a table that begins low gets at least half of what is below: with its top at 30, 15
    // points and not 8.
    await drawTable(layout, { ...item, size: 12 }, parent, x, w, Math.max(top - FOOT, top / 2));
  } else {
    const image = await layout.picture(item);
    if (!image) return;
    drawFigure(layout, parent, image, item.alt, [x, top - h, w, h]);
    // Only pictures that were drawn are added, and only texts that come later get to know of them.
    pictures.push(item.box);
  }
}

export async function renderSlideDeck(deck: SlideDeck, fallbackTitle: string, gaps?: Gaps): Promise<Uint8Array> {
  const layout = await startLayout(deck, fallbackTitle, [deck.width, deck.height], gaps);
  layout.fixed = true;
  const root: StructNode = { role: 'Document', kids: [] };
  // A deck without slides still gives one blank page.
  const slides: readonly Slide[] = deck.slides.length > 0 ? deck.slides : [{ items: [] }];
  for (const [index, { items, backdrop = [], repeatsBackdrop = false }] of slides.entries()) {
    if (index > 0) layout.newPage();
    const section = addNode(root, 'Sect');
    // Titles are read first and what stands behind them last, whatever stands in front of what.
    const titles: StructNode = { role: 'Sect', kids: [] };
    // These three only collect nodes. Their kids move into the section below, and they themselves
    // never enter the tree.
    const others: StructNode = { role: 'Sect', kids: [] };
    const behind: StructNode = { role: 'Sect', kids: [] };
    const pictures: SlideBox[] = [];
    layout.repeating = repeatsBackdrop;
    for (const item of backdrop) await drawItem(layout, behind, item, pictures);
    layout.repeating = false;
    for (const item of items) {
      await drawItem(layout, item.kind === 'text' && item.title ? titles : others, item, pictures);
    }
    // Items are painted in the order of the slide, so what comes later covers what came before;
    // the reading order is made only here. A repeated backdrop stays out of the tree.
    section.kids.push(...titles.kids, ...others.kids, ...(repeatsBackdrop ? [] : behind.kids));
  }
  numberPages(layout, 8, 24, 12);
  return writeStructureTree(layout.doc, layout, root);
}
