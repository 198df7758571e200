import { useEffect } from 'react'
import { areFormsStanding, unsavedForms } from '../../foundation/navigation/unsaved-work.ts'
import { usePush } from '../../foundation/window/use-push.ts'

/** Lets the main process know when it has to ask what is half written here, and answers. */
export function useFormsReporter() {
  useEffect(() => {
    const report = () => window.desktopBridge.reportFormsStanding(areFormsStanding.get())
    report()
    return areFormsStanding.subscribe(report)
  }, [])
  usePush('tell-unsaved', async (isAskedAlready) =>
    window.desktopBridge.reportUnsavedForms(await unsavedForms(isAskedAlready)),
  )
}
