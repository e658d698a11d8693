/** The parts that every section of the settings is made of. */

import type { ReactNode } from 'react';
import { Slider } from '../../ui/controls/slider.tsx';

/**
 * The frame of one section: a heading and its rows, with a divider between neighbours.
 */
interface SettingsSectionProps {
  /**
   * Turned into the element ids, so it has to be unique on the page: 'view' gives 'settings-view'
   * for the section and 'settings-view-title' for its heading.
   */
  id: string;
  title: string;
  children: ReactNode;
}

export function SettingsSection({ id, title, children }: SettingsSectionProps) {
  // Used twice, on the heading and in aria-labelledby, which gives the section its accessible
  // name.
  const titleId = `settings-${id}-title`;
  return (
    <section id={`settings-${id}`} aria-labelledby={titleId}>
      <h3 id={titleId} className="pb-2 text-h2">
        {title}
      </h3>
      <div className="flex flex-col divide-y divide-line">{children}</div>
    </section>
  );
}

interface SettingRowProps {
  label: string;
  hint?: string;
  /** The id of the control the label names; absent where the control names itself. */
  controlId?: string;
  /** The control. */
  children: ReactNode;
}

/**
 * Text on the left, control on the right, stacked on narrow screens. With a controlId the text is
 * a real label, and a click on it reaches the control; otherwise it is a plain paragraph, since a
 * label that points nowhere would name nothing.
 */
export function SettingRow({ label, hint, controlId, children }: SettingRowProps) {
  return (
    <div className="flex items-center justify-between gap-x-8 gap-y-2.5 py-4 max-sm:flex-col max-sm:items-start">
      <div className="min-w-0 flex-1">
        {controlId ? (
          <label htmlFor={controlId} className="text-label font-semibold">
            {label}
          </label>
        ) : (
          <p className="text-label font-semibold">{label}</p>
        )}
        {hint && <p className="mt-0.5 max-w-md text-caption text-pretty text-muted">{hint}</p>}
      </div>
      <div className="flex max-w-full shrink-0 flex-wrap items-center gap-2 sm:max-w-[60%] sm:justify-end">
        {children}
      </div>
    </div>
  );
}

interface SliderRowProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step: number;
  onChange: (value: number) => void;
  /** The value as people read it. */
  text: string;
  icon?: ReactNode;
}

/**
 * Everything but the icon goes on to the slider, including label and text. The row therefore needs
 * no controlId, and the visible value is hidden from screen readers, as the slider has it already.
 */
export function SliderRow({ icon, ...slider }: SliderRowProps) {
  return (
    <SettingRow label={slider.label}>
      {icon}
      <Slider {...slider} styleClass="h-6 w-44" />
      <span aria-hidden className="w-14 text-right text-label font-semibold tabular-nums">
        {slider.text}
      </span>
    </SettingRow>
  );
}
