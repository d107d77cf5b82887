export enum SoundName {
  MessageIn = 'MessageIn',
}

export const SOUNDS: Readonly<Record<SoundName, string>> = {
  [SoundName.MessageIn]: '/static/messageIn.wav',
}
