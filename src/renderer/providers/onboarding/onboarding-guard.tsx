import type { ReactNode } from 'react'

export default function OnboardingGuard({ children }: { children: ReactNode }) {
  return children
}
