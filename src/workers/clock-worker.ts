// Answers each question after its milliseconds, also while the page is hidden: its own timers then run once a second.
onmessage = ({ data: [question, milliseconds] }: MessageEvent<[number, number]>) =>
  setTimeout(() => postMessage(question), milliseconds)
