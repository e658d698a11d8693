/** Thrown by the platform, mostly in English and for developers: "Cannot read properties of undefined". */
const NOT_FOR_PEOPLE = [TypeError, RangeError, ReferenceError, DOMException];

/** The sentence to show for whatever was thrown. */
export function errorMessage(error: unknown, otherwise = 'Das hat nicht geklappt.'): string {
  const isReadable = error instanceof Error && !NOT_FOR_PEOPLE.some((kind) => error instanceof kind);
  return (isReadable && error.message) || otherwise;
}
