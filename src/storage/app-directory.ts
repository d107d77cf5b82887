import { Directory } from '@capacitor/filesystem'
import { Environment } from 'src/core/environment/environment'

/** Where everything of the app lies. On iPhones, the plain library directory is part of each backup, also in the cloud. */
export let directory = Environment.isIosApp ? Directory.LibraryNoCloud : Directory.Library

/** What could not be moved is used where it lies. */
export const stayIn = (former: Directory) => void (directory = former)
