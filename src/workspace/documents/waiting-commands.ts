/**
 * Commands that may be given faster than a document takes them, such as deleting one page after another, in their order.
 * Whoever saves, closes or takes back the last step means the document with all that were given before.
 */

/** Document id to the end of all that were given. These promises never fail. */
const ends = new Map<string, Promise<unknown>>();

/** Runs the command once those before it are through. */
export function runInOrder<Result>(documentId: string, command: () => Result | Promise<Result>): Promise<Result> {
  const running = (ends.get(documentId) ?? Promise.resolve()).then(command);
  const end = running
    .catch(() => {})
    .then(() => {
      if (ends.get(documentId) === end) ends.delete(documentId);
    });
  ends.set(documentId, end);
  return running;
}

export async function waitingCommandsDone(documentId: string): Promise<void> {
  // More may be given meanwhile.
  while (ends.has(documentId)) await ends.get(documentId);
}
