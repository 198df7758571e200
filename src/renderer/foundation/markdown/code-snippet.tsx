import { lazy, memo, Suspense } from 'react'
import { useIntl } from 'react-intl'
import { copyText } from '../clipboard/copy-text.ts'
import { useCopiedState } from '../clipboard/use-copied-state.ts'
import { IconCheck, IconCopy } from '../kit/icons.tsx'
import { focusRing, radii, transitionColors } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { useResolvedTheme } from '../theme/theme-provider.tsx'
import { CODE_STYLES } from './code-colors.ts'
import { markdownMessages as messages } from './messages.ts'

const HighlightedCode = lazy(() => import('./highlighted-code.tsx'))

const styleSheet = `[data-code-block]{${CODE_STYLES.light}}.dark [data-code-block]{${CODE_STYLES.dark}}`

function CopyButton({ code }: { code: string }) {
  const { formatMessage } = useIntl()
  const [isCopied, noteCopy] = useCopiedState()
  const copy = async () => {
    try {
      await copyText(code)
      noteCopy()
    } catch (error) {
      console.error('Failed to copy text: ', error)
    }
  }

  return (
    <button
      type="button"
      title={formatMessage(messages.copyCode)}
      aria-label={formatMessage(messages.copyCode)}
      onClick={copy}
      className={cn(
        'absolute right-1.5 bottom-1.5 grid size-7 place-items-center text-qv-ink-3 hover:text-qv-ink [&_svg]:size-4',
        radii.control,
        focusRing,
        transitionColors,
      )}
    >
      {isCopied ? <IconCheck /> : <IconCopy />}
    </button>
  )
}

interface CodeSnippetProps {
  language: string
  children: string
}

export const CodeSnippet = memo(function CodeSnippet({ language, children: code }: CodeSnippetProps) {
  return (
    <div data-code-block={useResolvedTheme()} dir="ltr" className="group relative text-start">
      <style href="code-snippet" precedence="default">
        {styleSheet}
      </style>
      {language !== 'text' && (
        <div className="px-3.5 pt-2 text-qv-zone tracking-normal text-qv-ink-3 select-none">{language}</div>
      )}
      <div className={cn('overflow-x-auto px-3.5 pb-3', language === 'text' ? 'pt-3' : 'pt-1')}>
        <code className={cn(`language-${language}`, 'block wrap-anywhere whitespace-pre-wrap')}>
          <Suspense fallback={code}>
            <HighlightedCode code={code} language={language} />
          </Suspense>
        </code>
      </div>
      <CopyButton code={code} />
    </div>
  )
})
