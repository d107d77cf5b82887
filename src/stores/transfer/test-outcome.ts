/*
 * Judges a finished run by comparing what the devices have stored and what was mailed with what
 * the people of the test have written, deleted and read. `findFaults` first reads every device
 * into a map by mark, then looks for forgeries and excessive retries, and then goes through the
 * letters of honest authors. The checks of a letter run from general to special: a letter that was
 * given back, deleted, or whose author's device is gone leaves the loop early, since the later
 * checks would expect too much of it. Faults are collected as text, and an empty list means that
 * none was found.
 */
import { DeliverStatus } from 'src/core/records/message-enums'
import type { FileRecord, MessageReceiverRecord, MessageRecord } from 'src/storage/records'
import type { Mail } from './test-back-end'
import { FORGED } from './test-lies'
import { type Letter, type People, type Player, readMarks } from './test-people'

/** Links break, disks fail and apps end: so often something may be offered, or a part of a file sent, anew. */
const MAX_OFFERS = 30
/**
 * Holds for trials with "part" in their name, and just while nobody in the test lies.
 */
const MAX_PARTS = 8
/** Whoever doesn't answer, or has no room, is asked again after a rest of twenty minutes at last. */
const OFFERS_A_DAY = 72

/**
 * `text` is all marks of the record joined by spaces, `lacks` the names of files whose bytes are
 * missing or differ.
 */
type Stored = { record: MessageRecord; text: string; lacks: string[] }
/** What a device has, by the mark of the message: a quotation may stand beside it. */
type Disk = ReadonlyMap<string, readonly Stored[]>

/**
 * A child record is kept as the quotation of another message, and doesn't count as having received
 * the message itself.
 */
const isOwn = ({ record }: Stored) => !record.child

async function readDisk(people: People, player: Player): Promise<Disk> {
  const disk = new Map<string, Stored[]>()
  for (const record of await people.readMessages(player)) {
    const marks = readMarks(record.eHtml)
    // The last mark names the record. One without marks cannot be matched with a letter and is
    // left out of all checks.
    const mark = marks.at(-1)
    if (!mark) continue
    const files = await player.device.db.File.read.byMessageId(record.id)
    const isHere = ({ dir, hash }: FileRecord) => {
      const content = dir && player.device.stored.files.get(`${dir}/${hash}`)
      // The hash alone proves nothing about the stored bytes, so they are compared with the
      // contents the test knows under it. `Buffer.compare` gives 0 for equal bytes, hence the
      // negation.
      const known = people.contents.filter(content => content.hash === hash)
      return content && known.some(({ bytes }) => !Buffer.compare(bytes, new Uint8Array(content)))
    }
    const lacks = files.filter(file => !isHere(file)).map(({ name }) => name)
    // Appends instead of overwriting: the check for duplicates needs to see two records with the
    // same mark.
    disk.set(mark, [...(disk.get(mark) ?? []), { record, text: marks.join(' '), lacks }])
  }
  return disk
}

/** As the chat tells it. */
enum Status {
  Delivered = 'Delivered',
  Failed = 'Not delivered',
  /** The back end has not answered: it may have taken the mail. */
  Unknown = 'may have arrived',
  Waiting = 'waiting',
}

/**
 * A delivery time outweighs whatever status stands beside it. What is neither delivered, unknown
 * nor failed counts as waiting.
 */
const readStatus = ({ deliverTime, deliverStatus }: MessageReceiverRecord): Status => {
  if (deliverTime) return Status.Delivered
  if (deliverStatus === DeliverStatus.Unknown) return Status.Unknown
  return deliverStatus === DeliverStatus.Failed ? Status.Failed : Status.Waiting
}

/** What somebody gets by mail: all of the message, and nobody else gets it. */
function findMailFault(people: People, letter: Letter, mail: Mail): string | null {
  // Tells the first difference, or null. Addresses and files are sorted before they are compared,
  // so their order is free, but one that appears twice is still noticed.
  const { text, files, mails, quotes } = letter
  if (mail.to.toSorted().join() !== mails.toSorted().join()) return `has gone to ${mail.to.join()}`
  if (readMarks(mail.text).join(' ') !== text) return `reads "${readMarks(mail.text).join(' ')}"`
  if ((readMarks(mail.linked?.email_text).at(-1) ?? null) !== quotes) return 'has another quotation'
  const quoted = people.letters.find(({ mark }) => mark === quotes)
  // What a liar's message really contained is not certain, so the files of a mail that quotes one
  // are not compared.
  if (quoted?.from.person.isLiar) return null
  const nameOf = (file: string) => {
    // Takes the base64 after the first comma, as in a data URL. Without a comma `indexOf` gives
    // -1, and the whole string is decoded.
    const bytes = Buffer.from(file.slice(file.indexOf(',') + 1), 'base64')
    return people.contents.find(content => !Buffer.compare(content.bytes, bytes))?.hash ?? 'something else'
  }
  // A mail carries the files of the quoted message too: two of its own and one quoted make three
  // attachments.
  const expected = [...files, ...(quoted?.files ?? [])].map(({ hash }) => hash)
  const attached = mail.attachments.map(({ file }) => nameOf(file))
  return attached.toSorted().join() === expected.toSorted().join() ? null : `has the files ${attached.join()}`
}

/** Whoever quotes speaks for themselves. All else stands under the name of whoever has written it, as it was written. */
function findForged(people: People, disks: ReadonlyMap<Player, Disk>): string[] {
  const faults: string[] = []
  for (const [{ name, person }, disk] of disks) {
    if (person.isLiar) continue
    // A record without a sender is by the owner of the device.
    const authorOf = ({ senderId }: MessageRecord) => people.findPerson(senderId ?? person.id)
    const all = [...disk.values()].flat().map(({ record }) => record)
    for (const [mark, stored] of disk)
      for (const { record } of stored) {
        const author = authorOf(record)
        // Genuine means that the letter with this mark was written by the person the record names,
        // and that nothing forged was added.
        const isGenuine =
          people.letters.find(letter => letter.mark === mark)?.from.person === author && !record.eHtml?.includes(FORGED)
        const carriers = all.filter(({ linkedId }) => linkedId === record.id)
        // A quotation that only liars' messages link to is their claim, not a record of what its
        // author said. `every` also holds when no record links to it.
        const isClaimed = record.child && carriers.every(carrier => authorOf(carrier).isLiar)
        if (!isGenuine && !author.isLiar && !isClaimed)
          faults.push(`forged: ${name} has ${mark} as a message of ${author.name}, who has not written it`)
      }
  }
  return faults
}

/**
 * What is wrong once everybody has been online for long enough. Each fault begins with its kind. The first look is at
 * apps that have been running; what only the next start puts right is a fault at the last one.
 */
export async function findFaults(people: People, isLastLook: boolean): Promise<string[]> {
  // One snapshot for all checks below; only the receivers' statuses are read later.
  const disks = new Map<Player, Disk>()
  for (const player of people.players) disks.set(player, await readDisk(people, player))
  const faults = findForged(people, disks)
  // A changed app can have a part sent after each rest, or name a size with which own devices refuse it.
  const hasLiar = people.persons.some(({ isLiar }) => isLiar)
  for (const [trial, count] of people.tries) {
    // After two days an offer may be made 30 + 2 * 72 = 174 times, and the 175th is a fault. A
    // part may be sent 8 times.
    const most = trial.includes('part') && !hasLiar ? MAX_PARTS : MAX_OFFERS + people.days * OFFERS_A_DAY
    if (count > most) faults.push(`again and again: ${trial} ${count} times`)
  }
  // The map has an entry for every player, which the assertion relies on. An unknown mark gives an
  // empty list.
  const find = (player: Player, mark: string) => disks.get(player)!.get(mark) ?? []
  const findOwn = (player: Player, mark: string) => find(player, mark).find(isOwn)
  // An author counts as addressed on all their devices, because their own copies belong there.
  const isAddressed = ({ from, to }: Letter, { person }: Player) => from.person === person || to.includes(person.id)

  /** What a device lacks of a message, as it is where it was written. */
  const findGap = (letter: Letter, player: Player): string | null => {
    // Returns the first gap found, from the coarsest to the finest, and null for a complete
    // message.
    const { mark, from, text, files, quotes } = letter
    const stored = findOwn(player, mark)
    if (!stored) return 'the message'
    if (stored.text !== text) return `the text, and reads "${stored.text}"`
    if (stored.lacks.length) return stored.lacks.join()
    if (!stored.record.eHtml || stored.record.eHtml.split('data-file=').length - 1 < files.length)
      return 'a file in the text'
    // The measure is the author's own device: what is not there, or what the reader has deleted,
    // isn't asked of the reader.
    const quoted = quotes && find(from, quotes)[0]
    if (!quoted || people.deleted.has(`${quotes} ${player.person.name}`)) return null
    const there = find(player, quotes)
    if (!there.length) return `the quoted ${quotes}`
    // If the author lacks a.pdf and the reader lacks a.pdf and b.pdf, only b.pdf is reported.
    const missing = there[0].lacks.filter(name => !quoted.lacks.includes(name))
    return missing.length ? `${missing.join()} of the quoted ${quotes}` : null
  }

  for (const letter of people.letters.filter(({ from }) => !from.person.isLiar)) {
    const { id, mark, from, to, mails, spared, quotes } = letter
    const holders = people.players.filter(player => find(player, mark).length)
    // Nobody may have such a letter, not even its author or as a quotation, and nothing further is
    // expected of it.
    if (people.returned.has(id)) {
      for (const { name } of holders)
        faults.push(`given back: ${name} has ${mark}, of which ${from.name} was told that it is not sent`)
      continue
    }
    for (const player of holders) {
      const { name, person } = player
      if (spared.has(person.id) && findOwn(player, mark))
        faults.push(`stopped: ${name} has ${mark}, which ${from.name} has stopped or deleted before it left`)
      // A device may rightly have a message that wasn't for its owner if a letter that was for
      // them, or by them, quotes it.
      if (
        !isAddressed(letter, player) &&
        !people.letters.some(other => other.quotes === mark && isAddressed(other, player))
      )
        faults.push(
          `leak: ${name} has ${mark}, which was for ${to.map(userId => people.findPerson(userId).name).join()}`,
        )
      if (find(player, mark).filter(isOwn).length > 1) faults.push(`twice: ${name} has ${mark} more than once`)
    }
    const isQuotedTo = (userId: string) =>
      people.letters.some(other => other.quotes === mark && [other.from.person.id, ...other.to].includes(userId))
    // Looks at what was sent off, where the check above looks at what was stored, so a leak shows
    // even if the other side kept nothing.
    for (const { name, id: userId } of people.persons)
      if (people.departures.get(id)?.has(userId) && !to.includes(userId) && !isQuotedTo(userId))
        faults.push(`leak: ${mark} of ${from.name} has left for ${name}`)
    const sent = people.world.backEnd.mails.filter(({ text }) => readMarks(text).includes(mark))
    for (const mail of sent) {
      const fault = findMailFault(people, letter, mail)
      if (fault) faults.push(`mail: that of ${mark} of ${from.name} ${fault}`)
    }
    if (sent.length > 1) faults.push(`twice: ${mark} of ${from.name} was mailed ${sent.length} times`)
    // `deleted` is keyed by the name of a person, `goneFrom` by that of a device: deleting is the
    // person's wish, and it reaches their devices one by one.
    if (people.deleted.has(`${mark} ${from.person.name}`)) {
      if (people.goneFrom.has(`${mark} ${from.name}`) && findOwn(from, mark))
        faults.push(`back again: ${from.name} has deleted ${mark}`)
      const deleter = from.person.players.find(({ name }) => people.goneFrom.has(`${mark} ${name}`))
      // Whether the author's device has heard of a deletion made on another one is judged at the
      // last look, and only while both devices exist. Otherwise the loop below runs over an empty
      // list.
      const left = isLastLook && deleter && !deleter.isGone && !from.isGone && findOwn(from, mark)
      for (const receiver of left ? await from.device.db.MessageReceiver.read.byMessageId(left.record.id) : [])
        if (!findOwn(deleter!, mark) && receiver.contactId && readStatus(receiver) === Status.Waiting)
          faults.push(`goes on: ${deleter!.name} has deleted ${mark}, and ${from.name} still delivers it`)
      continue
    }
    for (const person of people.persons) {
      const reader = people.read.get(`${mark} ${person.name}`)
      if (!reader || reader.isGone || person.hasNewRoles || person.isLiar || !isLastLook) continue
      for (const player of person.players) {
        const record = findOwn(player, mark)?.record
        // The device on which it was read must know it in any case, the person's others only if
        // they keep copies. Where there is no record, there is nothing to mark.
        if (record && !record.read && (player === reader || (player.keepsCopies && !player.isGone)))
          faults.push(`unread: ${player.name} has not heard that ${mark} was read on ${reader.name}`)
      }
    }
    // What follows rests on the database of the author's device, so it has to exist, and the
    // sending must be beyond doubt.
    if (from.isGone || letter.isDoubtful) continue

    const stored = findOwn(from, mark)
    if (!stored) {
      faults.push(`lost: ${from.name} has sent ${mark}, and it is nowhere`)
      continue
    }
    const receivers = await from.device.db.MessageReceiver.read.byMessageId(stored.record.id)
    // Receivers without a contact id are found by mail address, so `mails` and `to` can both be
    // looked up in this map.
    const statuses = new Map(receivers.map(receiver => [receiver.contactId || receiver.email, readStatus(receiver)]))
    // What has never come to its author, they can pass on to nobody: that is waited for, and then fails.
    const isIncomplete = quotes !== null && find(from, quotes).some(({ lacks }) => lacks.length > 0)
    for (const address of mails) {
      const status = statuses.get(address)
      // An unknown outcome fits both a mail that was sent and one that wasn't.
      if (status === Status.Unknown) continue
      if (status === Status.Failed && !letter.isStopped && !isIncomplete)
        faults.push(`mail: ${mark} of ${from.name} reads "${status}", and nobody has stopped it`)
      // `>` binds tighter than `!==`, so two booleans are compared: "Delivered" without a mail is
      // a fault, and so is a mail that doesn't read "Delivered".
      if ((status === Status.Delivered) !== sent.length > 0 && !letter.isStopped)
        faults.push(`mail: ${mark} of ${from.name} reads "${status}", and was ${sent.length ? '' : 'not '}mailed`)
    }
    for (const userId of to) {
      const receiver = people.findPerson(userId)
      if (receiver.isLiar) continue
      if (spared.has(userId) || people.deleted.has(`${mark} ${receiver.name}`)) continue
      const gaps = receiver.players.map(player => findGap(letter, player))
      // One complete device is enough for a delivery; the copies on the others are checked at the
      // end.
      const isThere = gaps.includes(null)
      // Prefers the more telling gap: of "the message" on one device and "a.pdf" on another, the
      // second is reported.
      const gap = gaps.find(gap => gap !== 'the message') ?? 'the message'
      const status = statuses.get(userId)
      const about = `${mark} of ${from.name} for ${receiver.name}`
      if (status === Status.Delivered && !isThere)
        faults.push(`false success: ${about} reads "Delivered", and lacks ${gap}`)
      // A stopped letter may end in any status but a false "Delivered", which was checked just
      // before.
      if (letter.isStopped) continue
      if (people.failed.has(`${mark} ${userId}`) && status !== Status.Failed)
        faults.push(
          `by itself: ${about} has read "Not delivered", and reads "${status}" though nobody has tried it again`,
        )
      // Who is answered has what they have written, or wants it no more.
      const isAnswered = people.letters.some(({ mark, from }) => mark === quotes && from.person === receiver)
      // Failing is excused if the author lacks files of the quotation, unless the receiver wrote
      // the quoted message and has this letter, or if days have passed and the letter isn't there.
      const mayHaveFailed = (isIncomplete && !(isAnswered && isThere)) || (people.hasTakenDays && !isThere)
      if (status === Status.Failed && !mayHaveFailed)
        faults.push(
          `false failure: ${about} reads "Not delivered", and ${isThere ? 'is there' : 'nobody has stopped it'}`,
        )
      // A receiver who has the letter may still read as waiting at the first look. One who lacks
      // it may not at either look.
      if (status === Status.Waiting && !(isThere && !isLastLook))
        faults.push(`waits: ${about} ${isThere ? 'is there' : `lacks ${gap}`}`)
    }
    // Who keeps no copies any more isn't told of deliveries either.
    const isTold = isLastLook && !from.person.hasNewRoles
    const others = from.person.players.filter(other => other !== from && !other.isGone)
    for (const player of isTold ? others : []) {
      const copy = findOwn(player, mark)
      // A device without a copy has no statuses that could disagree.
      for (const receiver of copy ? await player.device.db.MessageReceiver.read.byMessageId(copy.record.id) : []) {
        const [there, here] = [readStatus(receiver), statuses.get(receiver.contactId || receiver.email)]
        if (there !== here)
          faults.push(`disagree: ${mark} reads "${there}" on ${player.name}, and "${here}" on ${from.name}`)
      }
    }
    for (const { name, id: userId, hasNewRoles, isLiar, players } of people.persons) {
      // After a failed delivery no device of that person has to have the letter. Somebody who
      // isn't among the receivers, as an author may be, has no status here and is checked.
      if (isLiar || statuses.get(userId) === Status.Failed) continue
      const isConcerned = players.some(player => isAddressed(letter, player))
      if (!isConcerned || hasNewRoles || letter.isStopped || people.deleted.has(`${mark} ${name}`)) continue
      // What only a device has had that is gone, nobody can copy.
      if (players.some(player => player.isGone && findOwn(player, mark))) continue
      // Here each remaining device that keeps copies must be complete by itself, unlike above,
      // where one device spoke for the person.
      for (const player of players.filter(({ keepsCopies, isGone }) => keepsCopies && !isGone)) {
        const gap = findGap(letter, player)
        if (gap) faults.push(`copy: ${player.name} keeps copies, and of ${mark} of ${from.name} lacks ${gap}`)
      }
    }
  }
  return faults
}
