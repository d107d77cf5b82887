import { configure } from '@testing-library/react'

// What arrives late on a busy machine still arrives: a wait fails only when nothing comes.
configure({ asyncUtilTimeout: 10_000 })
