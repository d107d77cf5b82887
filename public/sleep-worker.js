// Tells the page that the device has slept: its ticks then come much later than they should.
const checkInterval = 5000
let lastTime = Date.now()

setInterval(() => {
  const now = Date.now()
  postMessage(now > lastTime + 2 * checkInterval ? 'wakeup' : 'ok')
  lastTime = now
}, checkInterval)
