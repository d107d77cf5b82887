/*
 * Fills the account store with a fixed set of invented clinics, departments, staff and patients.
 * createDirectoryAccounts walks the two tables in order and hands each entry to add, which numbers
 * it, derives its id from that number and creates the account unless the id is already known. The
 * same running number picks the colours of the portrait that imagine describes. A company comes
 * before its departments and these before the staff, because the later accounts store the ids of
 * the earlier ones.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { Gender } from 'src/core/records/record-enums'
import { appendCheckDigit } from 'src/core/accounts/user-id'
import type { Details } from './accounts'
import { addPortrait, type Portrait } from './portrait'
import type { Services } from './services'

type Fields = Details['fields']
/**
 * The department has to match a title in the clinic's departments letter by letter. One that
 * matches none raises no error: the person just ends up without a department.
 */
type Person = [firstName: string, name: string, gender: 'F' | 'M', position: string, department?: string]
type Clinic = { name: string; place: Fields; departments: string[]; staff: Person[] }

/**
 * The order decides the ids. An entry inserted before the end shifts the numbers of all that
 * follow: on stored data it would meet the id of an existing account and be skipped, while the
 * last patient would be created a second time.
 */
const CLINICS: Clinic[] = [
  {
    name: 'Marienau Hospital',
    place: {
      city: 'Köln',
      country: 'DE',
      region: 'NW',
      street: 'Uferweg 4',
      postal_code: '50668',
      phone: '4922155501',
    },
    departments: ['Cardiology', 'Orthopaedics', 'Emergency Unit'],
    staff: [
      ['Ines', 'Hallweg', 'F', 'Cardiologist', 'Cardiology'],
      ['Jonas', 'Rehm', 'M', 'Cardiologist', 'Cardiology'],
      ['Katrin', 'Sommerau', 'F', 'Orthopaedic surgeon', 'Orthopaedics'],
      ['Levin', 'Tannert', 'M', 'Physiotherapist', 'Orthopaedics'],
      ['Mira', 'Uhlbach', 'F', 'Emergency physician', 'Emergency Unit'],
      ['Nils', 'Vogelsang', 'M', 'Head nurse', 'Emergency Unit'],
      ['Olga', 'Wiesner', 'F', 'Patient office'],
    ],
  },
  {
    name: 'Alster Imaging Center',
    place: { city: 'Hamburg', country: 'DE', region: 'HH', street: 'Kaistraße 21', postal_code: '20354' },
    departments: ['Magnetic Resonance', 'Ultrasound'],
    staff: [
      ['Pia', 'Abendroth', 'F', 'Radiologist', 'Magnetic Resonance'],
      ['Rafael', 'Birkner', 'M', 'Radiographer', 'Magnetic Resonance'],
      ['Selma', 'Cordes', 'F', 'Radiologist', 'Ultrasound'],
      ['Timo', 'Dahlke', 'M', 'Medical physicist'],
    ],
  },
  {
    name: 'Donauufer Dental Practice',
    place: { city: 'Wien', country: 'AT', region: '9', street: 'Brückengasse 7', postal_code: '1020' },
    departments: [],
    staff: [
      ['Ulrike', 'Ebner', 'F', 'Dentist'],
      ['Valentin', 'Frey', 'M', 'Orthodontist'],
    ],
  },
  {
    name: 'Clinique du Verger',
    place: { city: 'Lyon', country: 'FR', street: '3 rue des Tilleuls', postal_code: '69003' },
    departments: ['Dermatologie'],
    staff: [
      ['Amélie', 'Garnier', 'F', 'Dermatologist', 'Dermatologie'],
      ['Bastien', 'Hubert', 'M', 'General practitioner'],
      ['Chloé', 'Imbert', 'F', 'Midwife'],
    ],
  },
  {
    name: 'Seeblick Rehabilitation',
    place: { city: 'Zürich', country: 'CH', region: 'ZH', street: 'Seestrasse 90', postal_code: '8002' },
    departments: [],
    staff: [
      ['Dario', 'Jost', 'M', 'Neurologist'],
      ['Elena', 'Käser', 'F', 'Speech therapist'],
    ],
  },
]

const PATIENTS: [firstName: string, name: string, gender: 'F' | 'M', city: string, country: string][] = [
  ['Adrian', 'Lorenz', 'M', 'Leipzig', 'DE'],
  ['Beatrice', 'Marchetti', 'F', 'Milano', 'IT'],
  ['Carlos', 'Navarro', 'M', 'Valencia', 'ES'],
  ['Diana', 'Ostrowska', 'F', 'Gdańsk', 'PL'],
  ['Erik', 'Palmgren', 'M', 'Uppsala', 'SE'],
  ['Fatma', 'Özkan', 'F', 'Berlin', 'DE'],
  ['Georg', 'Quast', 'M', 'Dresden', 'DE'],
  ['Hanna', 'Rosenau', 'F', 'Berlin', 'DE'],
  ['Ivo', 'Steiner', 'M', 'Salzburg', 'AT'],
  ['Judith', 'Thalmann', 'F', 'Bern', 'CH'],
  ['Kofi', 'Mensah', 'M', 'London', 'GB'],
  ['Laura', 'Urban', 'F', 'Graz', 'AT'],
  ['Matteo', 'Villa', 'M', 'Torino', 'IT'],
  ['Noor', 'de Wit', 'F', 'Utrecht', 'NL'],
]

/**
 * Skin and coat have five entries each and so move in step. With six backgrounds and seven hair
 * colours, a combination comes back after 5 × 6 × 7 = 210 numbers.
 */
const LOOKS = {
  back: ['#cfdfd5', '#d3dbe6', '#ecd9cf', '#e2d8ea', '#dfe3c8', '#cfe0e4'],
  skin: ['#f0c8a4', '#c98f66', '#f6d6bd', '#8d5a3b', '#e3b088'],
  hair: ['#6b3f24', '#221d1b', '#b9783c', '#d9b36a', '#8c8a88', '#43302a', '#a3492b'],
  coat: ['#ffffff', '#3f6b8a', '#8a5a72', '#5d7f63', '#c7a14d'],
}

/** The lists differ in length, so that no two people look alike for long. */
function imagine(count: number, gender: Gender): Portrait {
  const pick = (list: string[]) => list[count % list.length]
  // Ines Hallweg has number 5, which is odd, so she gets long hair; an even number gives a bun.
  const style = gender === Gender.Male ? 'short' : count % 2 ? 'long' : 'bun'
  return { back: pick(LOOKS.back), skin: pick(LOOKS.skin), hair: pick(LOOKS.hair), coat: pick(LOOKS.coat), style }
}

/** Clinics, their staff and patients to be found. Nobody can sign in as one of them; who was deleted stays away. */
export function createDirectoryAccounts(services: Services) {
  const { accounts } = services
  // Runs on for accounts that exist already, so that an entry gets the same id at each start.
  let count = 0

  const add = (type: AccountType, fields: Fields, companyId?: string, departmentId?: string) => {
    // Number 1 gives 311378912643571, to which the check digit is appended. The sum keeps its 15
    // digits up to number 500, well within the integers that a number holds exactly.
    const id = appendCheckDigit(String(310_000_000_000_000 + ++count * 1_378_912_643_571))
    // The id is needed even if nothing is created: departments and staff are linked by it.
    if (accounts.find(id)) return id
    // An entry's own fields come after the default privacy and would override it. Whatever has a
    // company counts as its member, so departments and staff do, companies and patients don't.
    accounts.create(type, 'active', {
      id,
      companyId: companyId ?? null,
      departmentId: departmentId ?? null,
      details: { fields: { privacy: 'accessible', ...fields }, isMember: !!companyId },
    })
    // Some people show no picture of themselves.
    if (fields.gender && count % 6) addPortrait(services, id, imagine(count, fields.gender as Gender))
    return id
  }

  for (const { name, place, departments, staff } of CLINICS) {
    // Sector 1 is healthcare, the first line of the list of economy sectors.
    const company = add(AccountType.Company, { name, economy_sector_1: '1', ...place })
    const ids = new Map(
      departments.map(title => [title, add(AccountType.Department, { name: title, ...place }, company)]),
    )
    // For somebody without a department, such as Olga Wiesner, the map yields undefined, which add
    // stores as null.
    for (const [first_name, lastName, gender, position, department = ''] of staff)
      add(
        AccountType.BusinessUser,
        { first_name, name: lastName, gender, position, ...place, spoken_languages: 'en' },
        company,
        ids.get(department),
      )
  }
  for (const [first_name, name, gender, city, country] of PATIENTS)
    add(AccountType.Private, { first_name, name, gender, city, country })
}
