/** Calls of three people or more, of whom sender and receiver name two: their lists of times end with "]", and more follows. */
export const IS_CONFERENCE = "cHistory GLOB '*],*],*'"
