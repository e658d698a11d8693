/** The sentence to show for whatever was thrown. */
export function errorMessage(error: unknown, otherwise = 'Das hat nicht geklappt.'): string {
  return (error instanceof Error && error.message) || otherwise;
}
