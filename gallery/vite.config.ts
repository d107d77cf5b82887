/*
 * Builds the gallery page with the app's own Vite settings.
 */
import { mergeConfig } from 'vite'
import app from '../vite.config.ts'

export default mergeConfig(app, { build: { rolldownOptions: { input: 'gallery/index.html' } } })
