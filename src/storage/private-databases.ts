// What is needed of the databases once somebody signs in; fetched in one piece.
export { JOBS_DB_SCHEMA } from './jobs-schema'
export { PRIVATE_DB_SCHEMA } from './main-schema'
export { PrivateSQL } from './private-sql'
