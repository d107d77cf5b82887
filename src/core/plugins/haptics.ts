import { registerPlugin } from '@capacitor/core'

type HapticsPlugin = { impact(options: { style: 'MEDIUM' }): Promise<void> }

/** Lets a finger feel that something has happened; there in phone apps only. */
export const Haptics = registerPlugin<HapticsPlugin>('Haptics')
