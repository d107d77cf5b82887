/** A period that moves with the day. */
export enum StaticPeriod {
  Today = 'Today',
  Days3 = 'Days3',
  Week = 'Week',
  Month = 'Month',
  Months3 = 'Months3',
  Year = 'Year',
}

/** Either a static period or two dates ("yyyy-MM-dd"), or neither. */
export type ChatPeriodState = { static: StaticPeriod | null; from: string | null; to: string | null }
