// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react'
import { lazy, Suspense } from 'react'
import { HashRouter, type NavigateFunction, Route, Routes, useNavigate } from 'react-router'
import { afterEach, expect, it } from 'vitest'
import { useIsStillOnPage } from './use-is-still-on-page.ts'

afterEach(cleanup)

let isHere: () => boolean
let navigate: NavigateFunction
const First = () => {
  isHere = useIsStillOnPage()
  navigate = useNavigate()
  return 'First'
}
const Loading = lazy(() => new Promise<never>(() => {}))

it('detects that the user has left a page that stays visible while the next page loads', async () => {
  window.location.hash = '#/first?'
  render(
    <HashRouter>
      <Suspense>
        <Routes>
          <Route path="/first" element={<First />} />
          <Route path="/next" element={<Loading />} />
        </Routes>
      </Suspense>
    </HashRouter>,
  )
  expect(isHere()).toBe(true)
  await act(async () => navigate('/next'))
  expect(screen.getByText('First')).toBeTruthy()
  expect(isHere()).toBe(false)
  await act(async () => navigate(-1))
  await expect.poll(isHere).toBe(true)
})
