/*
 * Turns an indented list of keys into a flat list of sectors, each with an id, a level and its
 * parent's id. Ids are line numbers, so a key inserted in the middle renumbers those after it,
 * also where an id is already stored.
 */
import type { EconomySector } from 'src/core/records/remote-records'

/** Keys of the sectors, indented by level. The app translates them as "economy_sectors.<key>". */
const SECTORS = `
healthcare
  outpatient_care
    general_practice
    specialist_practice
    dental_practice
    psychotherapy
    radiology
  inpatient_care
    hospital
    university_hospital
    rehabilitation_clinic
  laboratory_diagnostics
    medical_laboratory
    pathology
  nursing_care
    home_care
    nursing_home
  pharmacy
    public_pharmacy
    hospital_pharmacy
industry
  medical_technology
    medical_devices
    imaging_systems
  pharmaceuticals
    drug_manufacturing
    clinical_research
  software
    practice_software
    telemedicine
public_sector
  administration
    health_authority
    social_insurance
  education_research
    university
    research_institute
`

/**
 * The latest sector of each level. A line may be only one level deeper than the line before, or it
 * would get a wrong parent or none.
 */
const parents: EconomySector[] = []
export const ECONOMY_SECTORS: readonly EconomySector[] = SECTORS.trim()
  .split('\n')
  .map((line, i) => {
    const key = line.trim()
    // Two spaces make a level: general_practice has four, so 4 / 2 + 1 = 3. Its id is 3 and its
    // parent is outpatient_care with id 2.
    const level = ((line.length - key.length) / 2 + 1) as EconomySector['level']
    const sector = { id: i + 1, key, level, parent_sector_id: level > 1 ? parents[level - 2].id : null }
    parents[level - 1] = sector
    return sector
  })

/**
 * Gives "General practice" for 3 and undefined for an unknown id.
 */
export const getSectorName = (id: number) => {
  const text = ECONOMY_SECTORS.find(sector => sector.id === id)?.key.replaceAll('_', ' ')
  return text && text[0].toUpperCase() + text.slice(1)
}
