// @vitest-environment happy-dom
import { render } from '@testing-library/react'
import { IntlProvider } from 'react-intl'
import { expect, it } from 'vitest'
import { ReportText } from './report-text.tsx'

it('shows the values of a report that is one JSON code block, and renders several blocks as code', () => {
  const textOf = (report: string) =>
    render(
      <IntlProvider locale="en" onError={() => {}}>
        <ReportText text={report} />
      </IntlProvider>,
    ).container.textContent
  const block = '```json\n{ "next_step": "Water the roses" }\n```'
  expect(textOf(block)).toBe('Next stepWater the roses')
  expect(textOf(`${block}\n\n${block}`)).not.toContain('```')
})
