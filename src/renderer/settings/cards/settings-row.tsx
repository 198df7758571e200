import { type ComponentProps, type ReactNode, useId } from 'react'
import { SettingAlert, type SettingFailure } from '../../foundation/kit/setting-alert.tsx'
import { Switch } from '../../foundation/kit/switch.tsx'
import { fontWeight, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { IgnoredLine } from './ignored-line.tsx'

/** What a row's control spreads on itself to be named and described by the row. */
export interface RowLabels {
  'aria-label'?: string
  'aria-labelledby': string
  'aria-describedby'?: string
}

type SettingsRowProps = Omit<ComponentProps<'div'>, 'title'> & {
  title: ReactNode
  description?: ReactNode
  /** At the right; under the words where a wide one has no room. */
  control?: ReactNode | ((labels: RowLabels) => ReactNode)
  failure?: SettingFailure
  /** The engine does not act on this setting, and the row says so. */
  isIgnored?: boolean
}

/** One setting of a card. Its children stand under it, at the card's width. */
export function SettingsRow({
  title,
  description,
  control,
  failure,
  isIgnored,
  className,
  children,
  ...rest
}: SettingsRowProps) {
  const id = useId()
  const labels = {
    'aria-label': typeof title === 'string' ? title : undefined,
    'aria-labelledby': `${id}title`,
    'aria-describedby': description ? `${id}about` : undefined,
  }
  return (
    <div {...rest} className={cn('flex flex-col gap-2 px-4 py-3', className)}>
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        <div className="flex min-w-0 flex-1 basis-48 flex-col gap-0.5 wrap-anywhere">
          <h3 id={labels['aria-labelledby']} className={cn(typeScale.body, fontWeight.medium)}>
            {title}
          </h3>
          {description && (
            <div id={labels['aria-describedby']} className={cn('max-w-xl', typeScale.meta)}>
              {description}
            </div>
          )}
        </div>
        {control && (
          <div className="flex max-w-full flex-wrap items-center gap-2">
            {typeof control === 'function' ? control(labels) : control}
          </div>
        )}
      </div>
      {isIgnored && <IgnoredLine />}
      <SettingAlert failure={failure} />
      {children}
    </div>
  )
}

/** A row whose control is a switch, which takes the test id. One that is ignored shows off, and cannot be moved. */
export function SwitchRow({
  checked,
  disabled,
  onChange,
  testId,
  ...row
}: Omit<SettingsRowProps, 'control' | 'onChange'> & {
  checked: boolean
  disabled?: boolean
  onChange: (isOn: boolean) => unknown
  testId?: string
}) {
  return (
    <SettingsRow
      {...row}
      control={(labels) => (
        <Switch
          {...labels}
          data-testid={testId}
          checked={checked && !row.isIgnored}
          disabled={disabled || row.isIgnored}
          onCheckedChange={onChange}
        />
      )}
    />
  )
}
