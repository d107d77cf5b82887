// Times the start: each step with the milliseconds since the one before it.
;(() => {
  const now = () => Math.round(performance.now())
  const start = now()
  let last = start
  const logger = {
    total: 0,
    logs: [],
    log(action) {
      const time = now()
      logger.logs.push({ action, delta: time - last })
      if (action === 'root.render') logger.total = time - start
      last = time
    },
  }
  window.INIT_LOGGER = logger
  logger.log('START')
})()
