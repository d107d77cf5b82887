const KEY = 'WebGuestName'

/**
 * What a guest has typed, until they are in: who looks at the form afterwards may be somebody else, such as the next
 * patient at a practice's tablet.
 */
export const guestName = {
  read: () => sessionStorage.getItem(KEY) ?? '',
  keep(name: string) {
    try {
      sessionStorage.setItem(KEY, name)
    } catch (error) {
      console.warn(`${KEY} could not be stored`, error) // it is only convenient
    }
  },
  forget() {
    sessionStorage.removeItem(KEY)
    localStorage.removeItem(KEY) // where earlier versions kept it
  },
}
