/** The blob as a data address. */
export function getBase64FromBlob(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    // The cast holds because `readAsDataURL` leaves a string in `result`, and `onload` runs only
    // after a successful read.
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(new Error('getBase64FromBlob onerror'))
    reader.onabort = () => reject(new Error('getBase64FromBlob onabort'))
    reader.readAsDataURL(blob)
  })
}
