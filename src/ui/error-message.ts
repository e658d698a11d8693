/** The sentence to show for whatever was thrown. */
export function errorMessage(error: unknown): string {
  return (error instanceof Error && error.message) || 'Das hat nicht geklappt.';
}
