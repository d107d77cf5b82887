/** Something came that nobody has asked for, or in the wrong order: it has no effect, and the exchange goes on. */
export class Misfit extends Error {}
