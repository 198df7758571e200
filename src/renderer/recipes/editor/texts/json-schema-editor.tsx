import { useIntl } from 'react-intl'
import { isBlankOrJson } from '../form/recipe-form-values.ts'
import { jsonSchemaEditorMessages as messages } from './messages.ts'
import { TextEditorDialog, type TextEditorProps } from './text-editor-dialog.tsx'

const objectSchema = (properties: object, required: string[]) =>
  JSON.stringify({ type: 'object', properties, required }, null, 2)

const result = { type: 'string', description: 'The main result' }
const status = { type: 'string', enum: ['success', 'error'], description: 'Operation status' }
const data = { type: 'object', properties: { items: { type: 'array', items: { type: 'string' } } } }

const PLACEHOLDER = objectSchema({ result }, ['result'])
const EXAMPLE = objectSchema({ result, status, data }, ['result', 'status'])

export function JsonSchemaEditor({ isOpen, ...editor }: TextEditorProps) {
  const { formatMessage } = useIntl()
  if (!isOpen) return null
  return (
    <TextEditorDialog
      {...editor}
      id="json-schema-editor-textarea"
      className="h-[660px] w-[800px]"
      example={EXAMPLE}
      faultOf={(text) => (isBlankOrJson(text) ? undefined : formatMessage(messages.invalidJson))}
      texts={{
        title: formatMessage(messages.title),
        label: formatMessage(messages.label),
        insertExample: formatMessage(messages.insertExample),
        hint: formatMessage(messages.description),
        placeholder: PLACEHOLDER,
        cancel: formatMessage(messages.cancel),
        save: formatMessage(messages.save),
      }}
    />
  )
}
