/** The one look of everything a person types or chooses in. */
export const FIELD_STYLE =
  'pv-field h-10 w-full min-w-0 rounded-field border border-line-strong bg-surface px-3 text-label font-medium text-ellipsis text-ink transition placeholder:text-faint enabled:not-focus-within:not-aria-invalid:hover:border-faint focus-within:border-focus focus-within:ring-2 focus-within:ring-focus/45 focus:outline-none disabled:cursor-default disabled:bg-sunken disabled:text-faint not-focus-within:aria-invalid:border-danger';
