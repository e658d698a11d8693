/** What a form of the account dialog says when something failed. */

import { AccountError } from './account-api.ts';

export function accountMessage(error: unknown): string {
  return error instanceof AccountError ? error.message : 'Das hat nicht geklappt.';
}

export function ErrorLine({ children }: { children: string | null }) {
  if (!children) return null;
  return (
    <p role="alert" className="text-label font-medium text-danger">
      {children}
    </p>
  );
}
