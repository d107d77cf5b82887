/*
 * Lists the sounds, with the file of each and whether it repeats by itself, and picks a waiting
 * sound by language. The players look up file and loop here by name, and the native ones go
 * through all names to preload them.
 */
import { Language } from 'src/core/language/languages'

/**
 * Values are strings equal to their keys, so `Object.values` yields each name once; a numeric enum
 * would add its numbers. They also serve as asset ids for the native plugin.
 */
export enum SoundName {
  DialTone = 'DialTone',
  Ring = 'Ring',
  Busy = 'Busy',
  NotAvailable = 'NotAvailable',
  HangUp = 'HangUp',
  HeldSoundEn = 'HeldSoundEn',
  HeldSoundRu = 'HeldSoundRu',
  HeldSoundFr = 'HeldSoundFr',
  HeldSoundEs = 'HeldSoundEs',
  HeldSoundDe = 'HeldSoundDe',
  MessageIn = 'MessageIn',
  TestSound = 'TestSound',
  PhotoClick = 'PhotoClick',
}

/**
 * Without `loop` a sound plays once, unless the caller asks otherwise. `file` needs its leading
 * slash: the native players put `public` right before it.
 */
type Sound = { file: string; loop?: boolean }

/** The files are made by `scripts/sounds.sh`. */
export const SOUNDS: Readonly<Record<SoundName, Sound>> = {
  [SoundName.DialTone]: { file: '/static/dialTone.mp3', loop: true },
  [SoundName.Ring]: { file: '/static/ring.mp3', loop: true },
  [SoundName.Busy]: { file: '/static/busy.mp3' },
  [SoundName.NotAvailable]: { file: '/static/notAvailable.mp3' },
  [SoundName.HangUp]: { file: '/static/hangUp.mp3' },
  [SoundName.HeldSoundEn]: { file: '/static/holdSound_en.mp3', loop: true },
  [SoundName.HeldSoundRu]: { file: '/static/holdSound_ru.mp3', loop: true },
  [SoundName.HeldSoundFr]: { file: '/static/holdSound_fr.mp3', loop: true },
  [SoundName.HeldSoundEs]: { file: '/static/holdSound_es.mp3', loop: true },
  [SoundName.HeldSoundDe]: { file: '/static/holdSound_de.mp3', loop: true },
  [SoundName.MessageIn]: { file: '/static/messageIn.mp3' },
  [SoundName.TestSound]: { file: '/static/testRing.mp3', loop: true },
  [SoundName.PhotoClick]: { file: '/static/photoClick.mp3' },
}

/** What somebody hears who waits in a call; other languages have silence. */
export const HELD_SOUND_BY_LANGUAGE: Readonly<Partial<Record<Language, SoundName>>> = {
  [Language.En]: SoundName.HeldSoundEn,
  [Language.Ru]: SoundName.HeldSoundRu,
  [Language.De]: SoundName.HeldSoundDe,
  [Language.Fr]: SoundName.HeldSoundFr,
  [Language.Es]: SoundName.HeldSoundEs,
}
