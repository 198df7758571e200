import { Suspense } from 'react'
import { Outlet, useLocation } from 'react-router'
import { RouteCue } from '../../foundation/kit/brand-mark.tsx'
import OnboardingGuard from '../../providers/onboarding/onboarding-guard.tsx'
import { ChatStack } from '../open-chats/chat-stack.tsx'
import { CurrentChatProvider } from '../open-chats/current-chat.tsx'
import { AllOf, besideChats } from '../overlays.tsx'
import { GlanceDismissedNotice } from './glance-dismissed-notice.tsx'
import { HeaderChrome } from './header-chrome.tsx'
import { NavigationFrame } from './navigation-frame.tsx'
import { NavigationProvider } from './navigation-provider.tsx'

/** The frame of every screen that has the sidebar beside it. Its chats stay while one goes from screen to screen. */
export function ChatsLayout() {
  const { pathname } = useLocation()
  return (
    <OnboardingGuard>
      <CurrentChatProvider contextKey="hub">
        <NavigationProvider>
          <div className="relative flex h-full">
            <AllOf list={besideChats} />
            <GlanceDismissedNotice />
            <HeaderChrome />
            <NavigationFrame />
            <main className="relative min-w-0 flex-1 overflow-hidden">
              <RouteCue />
              <Suspense>
                <Outlet />
              </Suspense>
              <ChatStack isShown={pathname === '/pair'} />
            </main>
          </div>
        </NavigationProvider>
      </CurrentChatProvider>
    </OnboardingGuard>
  )
}
