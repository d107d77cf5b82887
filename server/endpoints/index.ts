export { type CheckedRequest, checkRequest, type Endpoint, ENDPOINTS, type WireRequest } from './check-request'
