/** Tells the person at the command line what to do; where it was thrown is of no interest. */
export class Advice extends Error {
  override name = 'Advice'
}
