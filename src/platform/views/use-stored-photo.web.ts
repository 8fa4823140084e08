import { useEffect, useState } from 'react'
import { fileAt } from '../files.web'
import { currentPhotoPath } from '../stored-photo'
import type { UseStoredPhoto } from './use-stored-photo'

export type * from './use-stored-photo'

export const useStoredPhoto: UseStoredPhoto = (storedPath) => {
  const [photo, setPhoto] = useState<{ storedPath: string; address: string } | null>(null)

  useEffect(() => {
    if (storedPath === null) return
    let isWanted = true
    let address = ''
    fileAt(currentPhotoPath(storedPath)).then(
      (file) => {
        if (!isWanted) return
        address = URL.createObjectURL(file)
        setPhoto({ storedPath, address })
      },
      () => {},
    )
    return () => {
      isWanted = false
      URL.revokeObjectURL(address)
    }
  }, [storedPath])

  return photo?.storedPath === storedPath ? photo.address : null
}
