type Negotiation = {
  /** An own offer is on its way, or about to be. */
  awaitsAnswer: boolean
  /** Of two offers that cross, this side's stands. */
  prevails: boolean
}

/** The certificate behind a description (SDP): every peer connection has one of its own. */
export const readFingerprint = ({ sdp }: RTCSessionDescriptionInit) =>
  /^a=fingerprint:(.+)$/m.exec(sdp ?? '')?.[1].trim() ?? null

/**
 * What to do with a description of the other side. An offer that loses against this side's may come from an app that
 * has just started and never heard the earlier one: this side's is then said again.
 */
export function judgeDescription(
  { awaitsAnswer, prevails }: Negotiation,
  { type }: RTCSessionDescriptionInit,
): 'apply' | 'repeatOffer' | 'drop' {
  if (type === 'offer') return awaitsAnswer && prevails ? 'repeatOffer' : 'apply'
  return type === 'answer' && awaitsAnswer ? 'apply' : 'drop'
}
