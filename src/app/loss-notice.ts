import { useEffect } from 'react'
import { tx } from '../i18n'
import { useToast } from '../state/toast'
import { localDatabaseLoss } from '../storage/local-database'

const readingTimeMs = 10_000
let hasTold = false

/** Says once that this phone has lost some of its data. */
export function useLossNotice() {
  const notify = useToast((toast) => toast.notify)
  useEffect(() => {
    void localDatabaseLoss.then(() => {
      if (hasTold) return
      hasTold = true
      notify(tx('errors.phoneDataDamaged'), { variant: 'warning', durationMs: readingTimeMs })
    })
  }, [notify])
}
