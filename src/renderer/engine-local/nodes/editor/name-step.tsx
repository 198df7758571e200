import { useIntl } from 'react-intl'
import { Checkbox } from '../../../foundation/kit/checkbox.tsx'
import { FormField } from '../../../foundation/kit/form-field.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { editorMessages as messages } from './messages.ts'
import { type StepProps, WizardStep } from './wizard-parts.tsx'

export function NameStep({ draft, change, onEnter }: StepProps & { onEnter: () => void }) {
  const { formatMessage: say } = useIntl()
  return (
    <WizardStep testId="new-node-name" question={say(messages.newNameIt)}>
      <FormField label={say(messages.newName)}>
        {(control) => (
          <Input
            {...control}
            data-takes-focus
            data-testid="new-node-name-input"
            autoComplete="off"
            spellCheck={false}
            value={draft.name}
            onChange={({ target }) => change({ name: target.value, isNameTouched: true })}
            onKeyDown={(event) => {
              if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
              event.preventDefault()
              onEnter()
            }}
          />
        )}
      </FormField>
      {draft.kind === 'mlx' && (
        <Checkbox
          testId="new-node-keep-loaded"
          label={say(messages.newKeepLoaded)}
          checked={draft.keepLoaded}
          onChange={(keepLoaded) => change({ keepLoaded })}
        />
      )}
    </WizardStep>
  )
}
