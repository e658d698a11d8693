/** The names of columns that say how much of a medicine is taken when. Recognition can leave a line of the table beside them. */

const DOSE_TIME = /^\P{L}?(?:morgens?|früh|mittags?|abends?|(?:zur )?nachts?)\P{L}?$/iu;

export const isDoseTime = (text: string) => DOSE_TIME.test(text.trim());

export const nameDoseTimes = (texts: readonly string[]) => texts.filter(isDoseTime).length > 1;
