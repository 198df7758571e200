import { Suspense } from 'react'
import { Outlet } from 'react-router'
import { RouteCue } from '../../foundation/kit/brand-mark.tsx'
import { ActiveChatStack } from '../open-chats/active-chat-stack.tsx'
import { AllOf, besideChats } from '../overlays.tsx'
import { HeaderChrome } from './header-chrome.tsx'
import { NavigationFrame } from './navigation-frame.tsx'
import { useGlanceDismissedNotice } from './use-glance-dismissed-notice.ts'

/** The frame of every screen that has the sidebar beside it. Its chats stay while one goes from screen to screen. */
export function AppLayoutContent() {
  useGlanceDismissedNotice()
  return (
    <div className="relative flex h-full">
      <AllOf list={besideChats} />
      <HeaderChrome />
      <NavigationFrame />
      <main className="relative min-w-0 flex-1 overflow-hidden">
        <RouteCue />
        <Suspense>
          <Outlet />
        </Suspense>
        <ActiveChatStack />
      </main>
    </div>
  )
}
