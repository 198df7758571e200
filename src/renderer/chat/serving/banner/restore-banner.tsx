import TriangleAlert from 'lucide-react/icons/triangle-alert'
import { useIntl } from 'react-intl'
import { describeRestoreState } from '../../../serving/local-engine/restore/describe-restore-state.ts'
import { RestoreActions, useRestoreDetails } from '../../../serving/local-engine/restore/restore-actions.tsx'
import type { ServingRestoreState } from '../../../serving/local-engine/restore/restore-state.ts'
import { BannerFrame } from './banner-frame.tsx'

/** Shown while Vesk restores what was being served when it last quit, or if restoring has failed. */
export function RestoreBanner({ state }: { state: ServingRestoreState }) {
  const intl = useIntl()
  const { toggle, panel } = useRestoreDetails(state)
  const isFailed = state.phase === 'failed'
  return (
    <BannerFrame
      name={`restore-${state.phase}`}
      tone={isFailed ? 'failed' : 'loading'}
      icon={TriangleAlert}
      spinsFor={!isFailed && 'restore'}
      isAlert={isFailed}
      headline={describeRestoreState(intl, state) ?? ''}
      panel={panel}
    >
      {isFailed && (
        <>
          {toggle}
          <RestoreActions />
        </>
      )}
    </BannerFrame>
  )
}
