/**
 * What can be taken back in an editing box: typing, formatting and the look of the whole text in one list. The browser's
 * own list doesn't know what the toolbar changes, and would put letters in the wrong places.
 */

import { type Typing, TypingRun, typingOf } from './typing-run.ts';

/** The selection in the box, and the way to set it. */
interface BoxSelection {
  current: () => Range | null;
  select: (range: Range) => void;
}

/** Where a range begins and ends: the way from the box down to its nodes, then the offset. */
type RangeWay = readonly [start: number[], end: number[]];

interface BoxState {
  content: Node[];
  selected: RangeWay | null;
  /** Screen pixels per point, in which the sizes in the content are. */
  scale: number;
  /** What the owner of the box keeps besides its text. */
  look: unknown;
}

const MOST_STATES = 200;
/** Which way an event of the browser's own undo and redo wants to go. */
export const historyDirection = ({ inputType }: InputEvent) =>
  (({ historyUndo: -1, historyRedo: 1 }) as const)[inputType];

export class EditorHistory {
  private readonly states: BoxState[];
  private at = 0;
  /** The typing that the last state still takes up. */
  private readonly typing = new TypingRun();

  constructor(
    private readonly box: HTMLElement,
    private readonly selection: BoxSelection,
    private readonly surroundings: () => Pick<BoxState, 'scale' | 'look'>,
  ) {
    this.states = [this.read()];
  }

  private read(): BoxState {
    const content = [...this.box.childNodes].map((node) => node.cloneNode(true));
    const { scale, look } = this.surroundings();
    return { content, selected: this.readSelection(), scale, look };
  }

  private readSelection(): RangeWay | null {
    const range = this.selection.current();
    if (!range) return null;
    const wayTo = (node: Node, offset: number): number[] => {
      const way = [offset];
      for (let at = node; at !== this.box; at = at.parentNode!)
        way.unshift([...at.parentNode!.childNodes].indexOf(at as ChildNode));
      return way;
    };
    return [wayTo(range.startContainer, range.startOffset), wayTo(range.endContainer, range.endOffset)];
  }

  /** Call it before a change: taking it back selects what was selected then. */
  keepSelection(): void {
    this.states[this.at].selected = this.readSelection();
  }

  /** Call it after a change. Letters typed one after the other are one step. */
  record(kind?: Typing | 'look', text = ''): void {
    const goesOn = this.typing.take(kind, text);
    this.states.length = this.at + 1;
    if (goesOn) this.states[this.at] = this.read();
    else this.states.push(this.read());
    if (this.states.length > MOST_STATES) this.states.splice(0, 1);
    this.at = this.states.length - 1;
  }

  /** What comes next is a step of its own. */
  endStep(): void {
    this.typing.end();
  }

  /** The same for an `input` event of the box. */
  recordInput(event: Event): void {
    this.record(typingOf(event as InputEvent), (event as InputEvent).data ?? '');
  }

  /** Records the owner's part when it has changed. One that becomes known only now has been so from the beginning. */
  recordLook(): void {
    for (const state of this.states) state.look ??= this.surroundings().look;
    if (JSON.stringify(this.states[this.at].look) !== JSON.stringify(this.surroundings().look)) this.record('look');
  }

  /** Goes a step back or forward, and gives the state to whoever has to know it; nothing at the end of the list. */
  step(direction: -1 | 1): Pick<BoxState, 'scale' | 'look'> | undefined {
    const state = this.states[this.at + direction];
    if (!state) return undefined;
    this.at += direction;
    this.typing.end();
    this.box.replaceChildren(...state.content.map((node) => node.cloneNode(true)));
    return state;
  }

  /** After a step, when the box looks as it did. */
  select(): void {
    const { selected } = this.states[this.at];
    if (!selected) return;
    const placeAt = (way: readonly number[]) => {
      const node = way.slice(0, -1).reduce<Node>((parent, index) => parent.childNodes[index], this.box);
      return [node, way[way.length - 1]] as const;
    };
    const range = new Range();
    range.setStart(...placeAt(selected[0]));
    range.setEnd(...placeAt(selected[1]));
    this.selection.select(range);
  }
}
