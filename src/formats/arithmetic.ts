/** Small sums that every tool needs. */

export const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);

export const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);

/** The upper one of two in the middle; undefined when there are none. */
export const median = (numbers: readonly number[]): number | undefined =>
  numbers.toSorted((a, b) => a - b)[numbers.length >> 1];
