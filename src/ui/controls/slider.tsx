/** A number within a range, by dragging or with the arrow keys: alone or as a labelled field. */

import { Slider as Base } from '@base-ui/react/slider';
import { GroupLabel } from './field.tsx';

interface SliderProps {
  /** Accessible name. */
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  /** Called all the while it moves. */
  onChange: (value: number) => void;
  /** Called when it is let go: the place for a change of the document. */
  onCommit?: (value: number) => void;
  /** The value as people read it: "18 %". */
  text?: string;
  disabled?: boolean;
  /** Its size. */
  styleClass?: string;
}

export function Slider({ label, onChange, onCommit, text, styleClass = 'h-10 w-full', ...rest }: SliderProps) {
  return (
    <Base.Root
      {...rest}
      onValueChange={(value) => onChange(value)}
      onValueCommitted={(value) => onCommit?.(value)}
      className={`px-2 data-disabled:opacity-50 ${styleClass}`}
    >
      <Base.Control className="flex h-full cursor-pointer touch-none items-center select-none data-disabled:cursor-default">
        <Base.Track className="h-1.5 w-full rounded-full bg-line-strong">
          <Base.Indicator className="rounded-full bg-ink" />
          <Base.Thumb
            aria-label={label}
            aria-valuetext={text}
            className="size-4 rounded-full border-2 border-surface bg-ink shadow-chip outline-offset-1 outline-focus has-focus-visible:outline-2"
          />
        </Base.Track>
      </Base.Control>
    </Base.Root>
  );
}

/** Its label reads "Deckkraft: 18 %". */
export function SliderField(props: SliderProps) {
  return (
    <GroupLabel label={props.text ? `${props.label}: ${props.text}` : props.label}>
      <Slider {...props} />
    </GroupLabel>
  );
}
