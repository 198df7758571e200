import FileText from 'lucide-react/icons/file-text'
import { useIntl } from 'react-intl'
import { Button } from '../../../foundation/kit/button.tsx'
import { FormHint, FormLabel } from '../../../foundation/kit/form-parts.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { Segmented } from '../../../foundation/kit/segmented.tsx'
import { fontWeight, radii, surfaces, toneText } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { scheduleModalMessages as messages } from './messages.ts'
import type { RecipeSource } from './use-recipe-source.ts'

export function RecipeSourceField({ source }: { source: RecipeSource }) {
  const { formatMessage } = useIntl()
  const { kind, path, recipe } = source
  return (
    <div className="flex flex-col gap-1.5">
      <FormLabel required>{formatMessage(messages.sourceLabel)}</FormLabel>
      <Segmented
        aria-label={formatMessage(messages.sourceLabel)}
        value={kind}
        onChange={source.setKind}
        options={[
          { value: 'file', label: formatMessage(messages.yaml) },
          { value: 'deeplink', label: formatMessage(messages.deepLink) },
        ]}
        className="mb-0.5"
      />
      {kind === 'file' ? (
        <>
          <Button icon={<FileText />} onClick={source.browse}>
            {formatMessage(messages.browseYaml)}
          </Button>
          {path && <FormHint className="wrap-anywhere">{formatMessage(messages.selected, { path })}</FormHint>}
        </>
      ) : (
        <>
          <Input
            aria-label={formatMessage(messages.deepLink)}
            placeholder={formatMessage(messages.deepLinkPlaceholder)}
            autoComplete="off"
            spellCheck={false}
            value={source.link}
            onChange={({ target }) => source.changeLink(target.value)}
          />
          {recipe && (
            <div
              role="status"
              className={cn('mt-0.5 flex gap-2 px-3 py-2.5 text-qv-meta text-qv-ink-2', surfaces.inset, radii.control)}
            >
              <span aria-hidden className={toneText.ok}>
                ✓
              </span>
              <div className="flex min-w-0 flex-col gap-0.5 wrap-anywhere">
                <p className={cn('text-qv-ink', fontWeight.semibold)}>{formatMessage(messages.recipeParsed)}</p>
                <p className="line-clamp-2">{formatMessage(messages.recipeTitle, { title: recipe.title })}</p>
                <p className="line-clamp-3">
                  {formatMessage(messages.recipeDescription, { description: recipe.description })}
                </p>
              </div>
            </div>
          )}
        </>
      )}
    </div>
  )
}
