/** A row of a panel's list: what it is in two lines, and buttons for what can be done with it. */

import type { ReactNode } from 'react';

interface EntryRowProps {
  icon?: ReactNode;
  title: string;
  detail?: string;
  /** Makes the text a button. */
  onShow?: () => void;
  /** That button's accessible name, where the text doesn't say enough. */
  showLabel?: string;
  children: ReactNode;
}

export function EntryRow({ icon, title, detail, onShow, showLabel, children }: EntryRowProps) {
  const Text = onShow && !showLabel ? 'button' : 'div';
  return (
    <div className="flex items-center rounded-field pr-1 hover:bg-hover">
      {icon && <span className="pl-2 text-muted [&_svg]:size-4.5">{icon}</span>}
      <Text
        {...(Text === 'button' && { type: 'button', onClick: onShow })}
        className="relative min-w-0 flex-1 rounded-field px-2 py-1.5 text-left -outline-offset-2"
      >
        {/* Lies over the lines instead of holding them: its name would hide them from screen readers. */}
        {showLabel && (
          <button
            type="button"
            aria-label={showLabel}
            title={detail}
            onClick={onShow}
            className="absolute inset-0 rounded-field -outline-offset-2"
          />
        )}
        <span title={title} className="block truncate text-label font-semibold">
          {title}
        </span>
        {detail && (
          <span title={detail} className="block truncate text-caption text-muted">
            {detail}
          </span>
        )}
      </Text>
      {children}
    </div>
  );
}
