import { BaseStore } from 'src/core/base/base-store'
import { Environment } from 'src/core/environment/environment'

/** For the menus: keys and the browser's own menu bring the data with them. */
export async function readClipboard(): Promise<DataTransfer | null> {
  const data = new DataTransfer()
  try {
    for (const item of await navigator.clipboard.read()) {
      for (const type of item.types) {
        const blob = await item.getType(type)
        if (type.startsWith('text/')) data.setData(type, await blob.text())
        else data.items.add(new File([blob], type.replace('/', '.'), { type }))
      }
    }
    return data
  } catch {
    if (Environment.isMobileApp) return data // the phone may still know more
    BaseStore.emitWarning({ message: 'flash.warnings.paste_by_keys' })
    return null
  }
}
