import { estimateStrength } from './password-estimator'

self.onmessage = ({ data, ports: [answer] }: MessageEvent<string>) => answer.postMessage(estimateStrength(data))
// Says that the dictionaries are there.
self.postMessage('ready')
