/**
 * The edition of the texts in this folder. Raise it with each change that apps in the field should take over before
 * their next update: the newer edition of a text counts, whether it came with the app or from the settings folder.
 */
export const TEXTS_VERSION = 501
