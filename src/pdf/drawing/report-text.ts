/** The paper of the program's own pages. */

/** Width and height in points. */
export const A4_SIZE: [width: number, height: number] = [595.28, 841.89];
