/** A few options side by side under their visible label. */

import { SegmentedControl, type SegmentedControlProps } from '../../ui/controls/segmented-control.tsx';

export function LabelledChoice<Value extends string | number>(props: SegmentedControlProps<Value> & { label: string }) {
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <span aria-hidden className="text-label font-semibold">
        {props.label}
      </span>
      <SegmentedControl {...props} />
    </div>
  );
}
