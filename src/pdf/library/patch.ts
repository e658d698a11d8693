/**
 * The only two ways past the PDF library's public interface. Both fail when the member is gone, so that another version
 * of the library stops the tests instead of quietly losing a repair.
 */

function expectMember(target: object, name: PropertyKey): void {
  if (!(name in target)) throw new Error(`The PDF library no longer has ${String(name)}`);
}

/** Replaces a method by what `make` builds from the old one. `Shape` says what is used of the private members. */
export function patch<Shape extends object, Name extends keyof Shape>(
  target: Shape,
  name: Name,
  make: (original: Shape[Name]) => Shape[Name],
): void {
  expectMember(target, name);
  target[name] = make(target[name]);
}

export function privateMember<Value>(target: object, name: string): Value {
  expectMember(target, name);
  return (target as Record<string, Value>)[name];
}
