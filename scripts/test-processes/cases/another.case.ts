import './leave-traces.ts'
