/** Double clicks on buttons that take away what they stand at, such as the bin of a row. */

interface Press {
  /** Counts quick presses at one place; 0 for the keyboard. */
  detail: number;
}

export const isSecondPress = ({ detail }: Press) => detail > 0 && detail % 2 === 0;

/** By the second press the next row lies beneath the pointer, or the first is still at work. */
export const firstPress = (act: () => unknown) => (press: Press) => {
  if (!isSecondPress(press)) void act();
};
