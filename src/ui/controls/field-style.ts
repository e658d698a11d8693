/** The one look of everything a person types or chooses in. */
export const FIELD_STYLE =
  'pv-field h-10 w-full min-w-0 rounded-field border border-line-strong bg-surface px-3 text-label font-medium text-ink transition placeholder:text-faint enabled:not-focus:not-aria-invalid:hover:border-faint focus:border-focus focus:ring-2 focus:ring-focus/45 focus:outline-none disabled:cursor-default disabled:bg-sunken disabled:text-faint not-focus:aria-invalid:border-danger';
