import { useMemo } from 'react'
import { useSession } from 'src/components/contexts'
import { isDelivery } from 'src/stores/jobs/job-rules'

/** The user's own devices that a message has still to reach; as it was when this opened, or when the devices changed. */
export function useWaitingDevices(messageId: string) {
  const { devicesStore, jobsManagerStore } = useSession()
  const devices = devicesStore?.oDevices
  return useMemo(() => {
    const copies = jobsManagerStore.messageIndex.list(messageId).filter(job => !isDelivery(job))
    const ids = new Set(copies.map(({ deviceId }) => deviceId))
    return [...(devices?.values() ?? [])].filter(({ deviceId }) => ids.has(deviceId))
  }, [devices, jobsManagerStore, messageId])
}
