import { useEffect, useRef, type VideoHTMLAttributes } from 'react'

type Props = VideoHTMLAttributes<HTMLVideoElement> & { stream: MediaStream }

/** What a camera sees right now. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function StreamPicture({ stream, ...video }: Props) {
  const element = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    if (element.current) element.current.srcObject = stream
  }, [stream])
  return <video ref={element} autoPlay muted playsInline disablePictureInPicture {...video} />
}
