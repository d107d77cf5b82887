// Runs in the page before the app's scripts, sent as text after `const shell = {...}`: the app's only way to the shell.
if (location.origin === shell.origin && window.top === window) {
  const socket = new WebSocket(shell.origin.replace('http', 'ws') + shell.path, shell.token)
  socket.binaryType = 'arraybuffer'
  const opened = new Promise((resolve, reject) => {
    socket.onopen = resolve
    socket.onerror = () => reject(new Error('The desktop shell does not answer'))
  })
  opened.catch(() => undefined)

  const pending = new Map()
  const listeners = new Map()
  let lastId = 0

  // A message is the length of its head, the head as JSON, and the bytes of the one binary member, if there is one.
  const encoder = new TextEncoder()
  const decoder = new TextDecoder()
  const pack = head => {
    const text = encoder.encode(JSON.stringify(head))
    const message = new Uint8Array(4 + text.length)
    new DataView(message.buffer).setUint32(0, text.length, true)
    message.set(text, 4)
    return message
  }
  const unpack = message => {
    const length = new DataView(message).getUint32(0, true)
    return [JSON.parse(decoder.decode(new Uint8Array(message, 4, length))), message.slice(4 + length)]
  }

  socket.onmessage = ({ data }) => {
    const message = unpack(data)
    const [{ id, event, answer }] = message
    if (event) {
      for (const listener of listeners.get(event) ?? []) listener(answer)
      return
    }
    pending.get(id)?.resolve(message)
    pending.delete(id)
  }
  socket.onclose = () => {
    for (const call of pending.values()) call.reject(new Error('The desktop shell has gone'))
    pending.clear()
  }

  const fetchAnything = window.fetch.bind(window)

  /** In the order of the calls. */
  const sendBySocket = head =>
    new Promise((resolve, reject) => {
      pending.set(head.id, { resolve, reject })
      socket.send(pack(head))
    })
  /** For files: what passes a socket the browser copies to its debugger too, which takes four times as long. */
  const sendByRequest = async (head, bytes) => {
    const headers = { Authorization: shell.token }
    const body = new Blob(bytes ? [pack(head), bytes] : [pack(head)])
    const response = await fetchAnything(shell.path, { method: 'POST', headers, body })
    if (!response.ok) throw new Error(`The desktop shell refuses ${head.channel}`)
    return unpack(await response.arrayBuffer())
  }

  let icon
  /** The icon with the badge is 100 KB, and mostly the same: then the shell still has it. */
  const leaveOutIcon = ({ count, base64 }) => {
    const isKnown = base64 === icon
    icon = base64
    return isKnown ? { count } : { count, base64 }
  }

  const invoke = async (channel, all) => {
    await opened
    if (socket.readyState !== WebSocket.OPEN) throw new Error('The desktop shell has gone')
    const id = ++lastId
    const payload = channel === 'UpdateUnreadBadge' ? leaveOutIcon(all) : all
    const binary = payload && Object.keys(payload).find(key => payload[key] instanceof ArrayBuffer)
    const [{ answer, error, isBinary }, bytes] = binary
      ? await sendByRequest({ id, channel, payload: { ...payload, [binary]: undefined }, binary }, payload[binary])
      : await (/^GetEditor(Dicom)?File$/.test(channel) ? sendByRequest : sendBySocket)({ id, channel, payload })
    if (error !== undefined) throw new Error(error)
    return isBinary ? bytes : answer
  }
  const on = (channel, listener) => {
    listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
  }

  // The app reads the files of its inboxes under their "file:" addresses, which a page served over http can't open.
  window.fetch = (resource, options) => {
    const local = typeof resource === 'string' && /^file:\/\/(.*)/s.exec(resource)
    return fetchAnything(
      local ? shell.localFiles + encodeURIComponent(decodeURIComponent(local[1])) : resource,
      options,
    )
  }

  Object.defineProperty(window, 'quorlDesktop', {
    value: Object.freeze({ invoke, on, variables: Object.freeze(shell.variables), userName: shell.userName }),
  })
}
