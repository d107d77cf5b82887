/** Accounts and who looks after them; fetched as one part (registry.ts). */
export { BusinessAdminUiPanel } from './BusinessAdminUiPanel/BusinessAdminUiPanel'
export { CompanyAdminUiPanel } from './CompanyAdminUiPanel/CompanyAdminUiPanel'
export { MyProfileUiPanel } from './MyProfileUiPanel/MyProfileUiPanel'
export { ViewProfileUiPanel } from './ViewProfileUiPanel/ViewProfileUiPanel'
