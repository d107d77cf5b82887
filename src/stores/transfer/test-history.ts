/*
 * Tests the app with random histories of what people do on their devices. A seed becomes a plain
 * list of people and steps; playing it carries out each step on a device that fits, lets time
 * pass, then repairs all that was broken and looks for faults, a second time after a restart. A
 * history with a fault can be shortened by playing it again with fewer steps. This rests on two
 * things: steps are numbers that each act interprets by what it finds, and chance is repeated in
 * each run.
 */
import { vi } from 'vitest'
import { ListType } from 'src/core/records/record-enums'
import { createDice } from 'src/core/test-dice'
import { MessageViewModel } from '../chat/message-view-model'
import { isDelivery } from '../jobs/job-rules'
import { LIES } from './test-lies'
import { findFaults } from './test-outcome'
import { type Beginning, type Content, DAY, MINUTE, People, type Player, readMarks, SECOND } from './test-people'

/** Of its numbers each step makes what it can: so any part of a history is a history, too. */
type Step = { name: string; who: number; a: number; b: number; wait: number }
export type History = { people: Beginning[]; steps: Step[] }

type Scene = {
  people: People
  player: Player
  a: number
  b: number
  /** What the history reads; said again, it takes the place of what was said before. */
  say: (text: string) => void
}
/** `often`: how often it comes, beside the others. `isOff`: for devices that are switched off. `isOfLast`: for one person. */
type Act = {
  often: number
  isOff?: boolean
  isOfLast?: boolean
  act(scene: Scene): unknown
  /** In place of the step's own wait. */
  getWait?(a: number): number
}

/**
 * Any number fits any list, as it wraps around: 7 picks the second of three. An empty list gives
 * undefined.
 */
const pick = <T>(list: readonly T[], number: number): T | undefined => list[number % list.length]

/** Some of the others, in the place of whoever was chosen. */
async function choose({ people, player }: Scene, number: number): Promise<string> {
  const { contactsStore, selectionStore } = player.device.session
  const others = people.persons.filter(person => person !== player.person)
  // The number becomes a bit mask from 1 to 3: the first, the second, or both. With only one other
  // person the mask 2 matches nobody, and the next line takes everyone instead.
  const chosen = others.filter((_, i) => ((number % 3) + 1) & (1 << i))
  const persons = chosen.length ? chosen : others
  selectionStore.setupContacts(await Promise.all(persons.map(({ id }) => contactsStore.getShortContact(id))))
  return persons.map(({ name }) => name).join(' and ')
}

async function write(scene: Scene, what: string, content?: Content) {
  const { people, player, say } = scene
  const mark = people.type(player)
  const text = `${what.replace('…', mark)}${content ? ` with ${content.name}` : ''}`
  // Said before anything is attached or sent, so the step is told even if the app ends meanwhile.
  // The sentence with the result replaces it.
  say(text)
  if (content) await people.attach(player, content)
  say(`${text}: ${await people.pressSend(player)}`)
}

/** One of the newest messages. */
const pickMessage = async ({ people, player, a }: Scene) =>
  pick((await people.readMessages(player)).filter(({ child }) => !child).slice(0, 4), a)

/**
 * The keys are the names that steps carry. The first one has a special place: makeHistory() never
 * leaves it out.
 */
const ACTS: Record<string, Act> = {
  write: {
    often: 10,
    async act(scene) {
      const { people, a, b } = scene
      // One message in three has content, and the quotient chooses which: 6 picks the third, 7
      // gives none.
      const content = b % 3 ? undefined : pick(people.contents, Math.floor(b / 3))
      await write(scene, `writes … to ${await choose(scene, a)}`, content)
    },
  },
  mail: {
    often: 5,
    async act(scene) {
      const { selectionStore } = scene.player.device.session
      const others = scene.b % 2 ? `${await choose(scene, scene.a)} and ` : ''
      // choose() wasn't called in this case, so whoever was chosen before has to be cleared here.
      if (!others) selectionStore.activateBlankMode()
      selectionStore.addEmailParticipant(ListType.To, 'doctor@example.org')
      const content = scene.a % 3 ? undefined : pick(scene.people.contents, Math.floor(scene.a / 3))
      await write(scene, `writes … to ${others}a mail address`, content)
    },
  },
  note: {
    often: 1,
    async act(scene) {
      scene.player.device.session.selectionStore.activateSelfMode()
      await write(scene, 'notes … for themselves', pick(scene.people.contents, scene.b))
    },
  },
  answer: {
    often: 5,
    async act(scene) {
      const { player, b } = scene
      const record = await pickMessage(scene)
      if (!record) return
      const shown = new MessageViewModel(null, record, player.device.session)
      await shown.initialize()
      // The same number decides several things. With 5 the message is passed on, as it is odd; its
      // half, 2, chooses both others; and as 3 doesn't divide it, no mail address is added.
      const isPassedOn = b % 2 > 0
      await (isPassedOn ? shown.forward() : shown.replyAll())
      shown.destroy()
      // An answer keeps the receivers that `replyAll` has set; only a message that is passed on
      // needs new ones.
      const people = isPassedOn ? ` on to ${await choose(scene, Math.floor(b / 2))}` : ''
      const isMailed = b % 3 === 0
      if (isMailed) player.device.session.selectionStore.addEmailParticipant(ListType.Cc, 'nurse@example.org')
      const to = `${people}${isMailed ? ' and a mail address' : ''}`
      await write(scene, `${isPassedOn ? 'passes' : 'answers'} ${readMarks(record.eHtml).at(-1)}${to} with …`)
    },
  },
  choose: {
    often: 3,
    act: async scene => scene.say(`chooses ${await choose(scene, scene.a)}`),
  },
  read: {
    often: 6,
    async act(scene) {
      const { people, player, b, say } = scene
      const record = await pickMessage(scene)
      const mark = readMarks(record?.eHtml).at(-1)
      if (!record?.senderId || !mark) return
      const { communicationStore } = player.device.session
      const isAll = b % 4 === 0
      say(`reads ${isAll ? 'all' : mark}`)
      await (isAll ? communicationStore.readAllMessages() : communicationStore.updateMessageRead(record.id, true))
      // Noted only once the call has come back, so a reading that the end of the app cut off isn't
      // counted. Even if all were read, only the picked message is noted.
      people.read.set(`${mark} ${player.person.name}`, player)
    },
  },
  delete: {
    often: 3,
    async act(scene) {
      const { people, player, say } = scene
      const record = await pickMessage(scene)
      const mark = readMarks(record?.eHtml).at(-1)
      if (!record || !mark) return
      say(`deletes ${mark}`)
      // Noted before the work begins, unlike `goneFrom` below: the wish counts even when the
      // deletion isn't completed.
      people.deleted.add(`${mark} ${player.person.name}`)
      const work = () => player.device.session.communicationStore.deleteMessage(record.id, false)
      const letter = people.findLetter(record.id)
      // What another own device delivers may leave before that one hears of it.
      const spared = letter?.from === player ? letter.to : []
      // Deleting one's own letter also stops its delivery, so it goes through `stop`; a letter
      // from someone else is simply deleted.
      await (letter?.from.person === player.person ? people.stop(letter, spared, work) : work())
      people.goneFrom.add(`${mark} ${player.name}`) // unless the app has ended before, or told that it can't
    },
  },
  stop: {
    often: 2,
    async act({ people, player, a, say }) {
      const { executeWithChunks, registry } = player.device.session.jobsManagerStore
      const job = pick(registry.pendingJobs.filter(isDelivery), a)
      const letter = job && people.findLetter(job.messageId)
      if (!letter) return
      say(`stops the delivery of ${letter.mark} to ${people.findPerson(job.receiverId).name}`)
      await people.stop(letter, [job.receiverId], () => executeWithChunks([{ method: 'deleteJob', job }]))
    },
  },
  tryAgain: {
    often: 2,
    async act({ people, player, a, say }) {
      // Letters from any device of this person, not just from the one in use.
      const letters = people.letters.filter(({ from, isStopped }) => from.person === player.person && !isStopped)
      const failed = letters.flatMap(letter =>
        letter.to.flatMap(id => (people.failed.has(`${letter.mark} ${id}`) ? { letter, receiverId: id } : [])),
      )
      const { letter, receiverId } = pick(failed, a) ?? {}
      if (!letter || !receiverId) return
      // The failure may belong to another own device. Only what this device's database holds as
      // failed is tried again.
      const receivers = await player.device.db.MessageReceiver.read.byMessageId(letter.id)
      if (!receivers.some(({ contactId, deliverStatus }) => contactId === receiverId && deliverStatus === 'Failed'))
        return
      say(`tries again to deliver ${letter.mark} to ${people.findPerson(receiverId).name}`)
      people.failed.delete(`${letter.mark} ${receiverId}`)
      const { ends, executeWithChunks, messageReceiverIndex } = player.device.session.jobsManagerStore
      // A job that is still known is made anew; without one, delivery starts from the message
      // itself.
      const [job] = messageReceiverIndex.list(`${letter.id}-${receiverId}`)
      if (job) await executeWithChunks([{ method: 'recreateFailedJob', job }])
      else await ends.deliverAnew(letter.id, [receiverId])
    },
  },
  switchOff: {
    often: 4,
    act({ people, player, a, say }) {
      people.end(player)
      // Only if the person has another device that isn't gone, so nobody is left without one.
      const isForGood = a % 4 === 0 && player.person.players.some(other => other !== player && !other.isGone)
      player.isGone = isForGood
      say(`is switched off${isForGood ? ' for good' : ''}`)
    },
  },
  switchOn: {
    often: 4,
    isOff: true,
    async act({ player, say }) {
      await player.device.start()
      say('is switched on')
    },
  },
  end: {
    often: 2,
    act({ player, a, say }) {
      // From 1 to 30, where 1 is the very next step. The sentence names how many come before it:
      // 34 gives 5, told as 4.
      player.stepsToEnd = 1 + (a % 30)
      say(`ends at its disk's next step but ${player.stepsToEnd - 1}`)
    },
  },
  putAway: {
    often: 2,
    act({ player, say }) {
      player.device.sleep()
      say('is put away, until it is used again')
    },
  },
  lose: {
    often: 1,
    act({ people, player, a, say }) {
      const { backEnd } = people.world
      const next = player.person.players.find(other => other !== player && !other.isGone)
      // The last device of a person can't be lost; the step then does nothing.
      if (!next) return
      people.end(player)
      player.isGone = true
      player.person.hasNewRoles = true
      // The account has its new favourite before the lost device is blocked or taken off.
      backEnd.chooseFavorite(player.person.id, next.device.deviceId)
      backEnd.changeDevice(player.person.id, player.device.deviceId, a % 2 ? { isBlocked: true } : null)
      say(`is lost and ${a % 2 ? 'blocked' : 'taken off the account'}; ${next.name} is the favourite`)
    },
  },
  favorite: {
    often: 1,
    act({ people, player, say }) {
      player.person.hasNewRoles = true
      people.world.backEnd.chooseFavorite(player.person.id, player.device.deviceId)
      say('becomes the favourite')
    },
  },
  fault: {
    often: 2,
    act({ player, a, say }) {
      player.stepsToFault = 1 + (a % 20)
      say(`fails at its disk's next step but ${player.stepsToFault - 1}`)
    },
  },
  disk: {
    often: 2,
    act({ player, say }) {
      player.isDiskFull = !player.isDiskFull
      say(player.isDiskFull ? 'has a full disk' : 'has room again')
    },
  },
  cut: {
    often: 1,
    act({ people, say }) {
      people.world.network.cut()
      say('and all others lose their links')
    },
  },
  days: {
    often: 2,
    getWait: a => (1 + (a % 4)) * DAY,
    // Only notes that days go by. The time itself, 1 to 4 days, passes in takeStep() by way of
    // `getWait`.
    act: ({ people }) => void (people.hasTakenDays = true),
  },
  line: {
    often: 1,
    act({ player: { device }, say }) {
      const isConnected = device.socket.oIsConnected
      if (isConnected) device.disconnect()
      else device.connect()
      say(isConnected ? 'loses the line' : 'has a line again')
    },
  },
  slow: {
    often: 2,
    act({ player, a, say }) {
      // From 6000 to 22000 in five steps: 7 gives 14000, told as 14 KB.
      player.rate = 6000 + (a % 5) * 4000
      say(`has a line of ${player.rate / 1000} KB a second`)
    },
  },
  lie: {
    often: 4,
    isOfLast: true,
    act({ player: { person }, a, say }) {
      // Lies stay with the last person, so all others keep an unchanged app. A later lie takes the
      // place of an earlier one.
      person.lie = pick(LIES, a)!
      person.isLiar = true
      say(`has a changed app, which ${person.lie.name}`)
    },
  },
  request: {
    often: 1,
    act({ player, a, say }) {
      // 'devices' stands here twice, to come up twice as often as each of the others.
      const name = pick(['new_qmail', 'bulk_send', 'check_deleted', 'devices', 'devices'], a)!
      player.unanswered.push(name)
      say(`gets no answer to its next "${name}"`)
    },
  },
}

const WAITS = [0, 0, 10, 50, 300, SECOND, SECOND, 5 * SECOND, 5 * SECOND, 20 * SECOND, MINUTE, 10 * MINUTE]

/**
 * The same seed and kinds give the same history, as long as the dice are thrown in the same order.
 * One throw more or less changes what follows for every seed.
 */
export function makeHistory(seed: number, kinds = Object.keys(ACTS)): History {
  const dice = createDice(Math.imul(seed + 1, 0x9e3779b1)) // neighbours begin differently
  // Few kinds of things in each history: so what goes together badly meets more often.
  const chosen = kinds.length > 6 ? kinds.filter((_, i) => !i || dice(5) < 2) : kinds
  // Each name is repeated as often as its act should come: with only `write` and `mail` left, two
  // steps in three are `write`.
  const names = chosen.flatMap(name => Array<string>(ACTS[name].often).fill(name))
  const people = Array.from({ length: 2 + dice(2) }, () => {
    const devices = pick([1, 1, 2, 2, 3], dice(5))!
    // `dice(8)` is thrown even when its value isn't picked, so the number of throws doesn't depend
    // on the result.
    return { devices, favorite: dice(devices + 1), copies: dice(8), late: pick([0, 0, 7, dice(8)], dice(4))! }
  })
  let who = 0
  const steps = Array.from({ length: 4 + dice(14) }, () => {
    if (dice(2)) who = dice(60) // people do several things in a row
    return { name: pick(names, dice(1000))!, who, a: dice(1000), b: dice(1000), wait: pick(WAITS, dice(1000))! }
  })
  return { people, steps }
}

/** What the app leaves to chance comes out the same in each run. */
function repeatChance() {
  // Begins anew with each play, so the same history meets the same ids and random numbers, which
  // shorten() needs to compare runs.
  const dice = createDice(0)
  const make = (length: number) => Array.from({ length }, () => dice(16).toString(16)).join('')
  vi.spyOn(Math, 'random').mockImplementation(() => dice(2 ** 31) / 2 ** 31)
  // Has the form of a random UUID, with its version digit 4 and variant digit 8.
  vi.spyOn(crypto, 'randomUUID').mockImplementation(() => `${make(8)}-${make(4)}-4${make(3)}-8${make(3)}-${make(12)}`)
}

/** What is wrong in the end, and the history as sentences. */
export type Outcome = { faults: string[]; told: string[] }

async function takeStep(people: People, { name, who, a, b, wait }: Step, tell: (text: string) => () => void) {
  const { isOff = false, isOfLast, act, getWait } = ACTS[name]
  const time = getWait?.(a) ?? wait
  const players = isOfLast ? people.persons.at(-1)!.players : people.players
  // When no device fits, for example because all are on and the step is for one that is off,
  // nothing is done, but the time still passes.
  const player = pick(
    players.filter(({ device, isGone }) => !isGone && device.isRunning !== isOff),
    who,
  )
  if (player) {
    let forget = () => {}
    const say = (text: string) => {
      // Takes back the sentence said before in this step, so only the last one remains.
      forget()
      forget = tell(`${player.name} ${text}`)
    }
    if (!isOff) player.device.wake()
    // Being asynchronous, it also turns an error thrown at once into a rejection, which is told
    // below and doesn't end the history.
    const work = async () => act({ people, player, a, b, say })
    // Nobody waits for what somebody does: the next thing happens meanwhile.
    void (isOff ? work() : player.device.run(work)).catch(error => say(`can't ${name}: ${error}`))
  }
  await people.world.pass(time, 2000)
  if (time >= SECOND) tell(time < DAY ? `… ${time / SECOND} s` : `… ${time / DAY} days`)
}

/** Plays a history, and looks at what has come of it. */
export async function play(
  history: History,
  databases: ConstructorParameters<typeof People>[0],
  contents: readonly Content[],
): Promise<Outcome> {
  const people = new People(databases, contents)
  repeatChance()
  // Lines are objects so that one can be emptied later without moving the others; empty ones are
  // dropped at the end.
  const told: { text: string }[] = []
  const tell = (text: string) => {
    const line = { text }
    told.push(line)
    return () => void (line.text = '')
  }
  try {
    for (const [i, beginning] of history.people.entries()) await people.add(['Anna', 'Ben', 'Clara'][i], beginning)
    for (const { players } of people.persons) {
      const describe = ({ name, device, keepsCopies, startsLate }: Player) => {
        const isFavorite = people.world.backEnd.isFavorite(device.userId, device.deviceId)
        // A favourite that also keeps copies is told as favourite only.
        const facts = [isFavorite ? 'favourite' : keepsCopies && 'keeps copies', startsLate && 'off'].filter(Boolean)
        return facts.length ? `${name} (${facts.join(', ')})` : name
      }
      tell(players.map(describe).join(', '))
    }
    await people.start()
    for (const step of history.steps) await takeStep(people, step, tell)
    tell('Everything is well again')
    await people.mend()
    await people.calmDown()
    let faults = await findFaults(people, false)
    // The second look is taken only when the first finds nothing. Killing the apps loses what they
    // held in memory, so it shows whether what is stored is enough.
    if (!faults.length) {
      tell('All apps are started anew')
      for (const player of people.players) if (!player.isGone) player.device.kill()
      await people.mend()
      await people.calmDown(true)
      faults = await findFaults(people, true)
    }
    return { faults, told: told.flatMap(({ text }) => text || []) }
  } finally {
    await people.world.close()
  }
}

/** What is left of a history that still ends in the same kind of fault. */
export async function shorten(
  history: History,
  playIt: (history: History) => Promise<Outcome>,
): Promise<Outcome & { left: History }> {
  let best = await playIt(history)
  let left = history
  // The kind is the text of the first fault up to its colon; what comes after it may differ
  // between runs.
  const getKind = ({ faults }: Outcome) => faults[0]?.split(':')[0]
  const tryOut = async (steps: Step[]) => {
    const outcome = await playIt({ ...history, steps })
    // Another kind of fault doesn't count: otherwise shortening could drift away to a different
    // problem.
    if (!outcome.faults.length || getKind(outcome) !== getKind(best)) return false
    best = outcome
    left = { ...history, steps }
    return true
  }
  // Takes out ever smaller parts: 13 steps are tried in parts of 7, 4, 2 and 1. The size 1 needs
  // its own way to 0, since half of it rounds up to 1 again.
  for (let size = Math.ceil(left.steps.length / 2); size; size = size > 1 ? Math.ceil(size / 2) : 0) {
    for (let at = 0; at < left.steps.length; ) {
      // After a success the place stays, because the steps that follow have moved up to it.
      if (!(await tryOut(left.steps.toSpliced(at, size)))) at += size
    }
  }
  // The number of steps no longer changes here, so the places stay right although `left` is
  // replaced along the way.
  for (const [i, step] of left.steps.entries()) if (step.wait) await tryOut(left.steps.with(i, { ...step, wait: 0 }))
  return { ...best, left }
}
