/*
 * Answers questions about accounts: a single profile, whether accounts exist or are deleted, the
 * search, and the members of companies and departments. Lists take the same path: collect
 * accounts, filter them, sort them by name, cut out a page and turn each account into a row.
 * Filters and rows use the same source, made from who is asking and from where. Calls about a
 * company or department first check that the caller is that account or administers it.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { getRecord, getSearchRow, getShownCompany } from '../account-record'
import { isFound, type SearchQuery, sortByName } from '../account-search'
import type { Account } from '../accounts'
import { forbid, refuse, Refusal } from '../refusal'
import type { Services } from '../services'
import { defineHandlers } from './handler'

/**
 * Upper limit for a page, whatever the client asks for.
 */
const MAX_PAGE = 100
const PEOPLE = [AccountType.Private, AccountType.BusinessUser]

/** What a place of the search may find, whatever the filters say. */
const PLACE_TYPES: Record<string, AccountType[]> = {
  assign_admin: PEOPLE,
  assign_company: [AccountType.Company],
  assign_department: [AccountType.Department],
}

/**
 * Both numbers arrive as text. A limit of "500" with an offset of "200" gives the accounts from
 * 200 up to, but not including, 300.
 */
const getPage = (accounts: Account[], { limit, offset }: { limit: string; offset: string }) =>
  accounts.slice(Number(offset), Number(offset) + Math.min(Number(limit), MAX_PAGE))

function findCompany({ accounts, administers }: Services, actor: Account, id: string): Account {
  const company = accounts.find(id)
  // An unknown id, an account of another type and a company the caller doesn't administer get the
  // same answer. A company may always look at itself.
  if (company?.type !== AccountType.Company || (company.id !== actor.id && !administers(actor, company)))
    return forbid()
  return company
}

function findDepartment({ accounts, administers }: Services, actor: Account, uuid: string): Account {
  const department = accounts.findByUuid(uuid)
  // Unlike findCompany, this tells a department that doesn't exist apart from one the caller may
  // not see.
  if (department?.type !== AccountType.Department) return refuse('forms.errors.user_not_found')
  if (department.id !== actor.id && !administers(actor, department)) forbid()
  return department
}

/** No account here belongs to the service's own staff, whose presence would forbid a deletion. */
const countMembers = (members: Account[]) => ({
  business_users_count: members.filter(({ type }) => type === AccountType.BusinessUser).length,
  super_admins: 0,
})

export const directoryHandlers = defineHandlers({
  'GET registered_accounts/profile': ({ account: actor, query, origin }, services) => {
    const found = services.accounts.find(query.quorl_id)
    // Comes before the test for hidden accounts, so a deleted account answers 410 and not 404.
    if (found?.status === 'deleted') throw new Refusal(410, { message: 'forms.errors.user_not_found' })
    // A pending account is hidden from everybody, a requested one from all but those who
    // administer it. The caller may be missing here, so actor is tested before administers is
    // asked.
    const isHidden =
      found?.status === 'pending' || (found?.status === 'requested' && !(actor && services.administers(actor, found)))
    // Hidden and unknown accounts give the same answer, which doesn't reveal that a hidden one
    // exists.
    if (!found || isHidden) throw new Refusal(404, { message: 'forms.errors.user_not_found' })
    return { data: getRecord(found, services.getSource(actor, origin)) }
  },

  'GET registered_accounts/:id/user_exists': ({ params }, { accounts }) => ({
    data: { exists: accounts.find(params.id)?.status === 'active' },
  }),

  'POST registered_accounts/check_deleted_accounts': ({ body }, { accounts }) => ({
    data: body.quorl_ids.filter(id => accounts.find(id)?.status === 'deleted'),
  }),

  'GET search': ({ account: actor, query, origin }, services) => {
    const source = services.getSource(actor, origin)
    // Undefined for a place that isn't in the table, and then accounts of every type may be found.
    const types = PLACE_TYPES[query.place]
    const found = services.accounts
      .list('active')
      .filter(({ type }) => !types || types.includes(type))
      .filter(
        account => !query.company_quorl_id || getShownCompany(account, source).companyId === query.company_quorl_id,
      )
      .filter(account => isFound(account, query as SearchQuery, source))
    // Sorting comes before cutting, otherwise each page would be sorted only within itself.
    const page = getPage(sortByName(found, query.sort_order), query)
    // The total counts all matches, not the page: with 250 found and a limit of 20, the client
    // gets 20 rows and 250.
    return { data: page.map(account => getSearchRow(account, source)), total: found.length }
  },

  'GET companies/company_users': ({ account: actor, query, origin }, services) => {
    // Without an id the caller asks about itself, which works only if the caller is a company.
    const company = findCompany(services, actor, query.id || actor.id)
    const source = services.getSource(actor, origin)
    // The filters narrow the rows and the total; the number of participation requests is that of
    // the whole company.
    const found = services.listMembers(company.id).filter(member => isFound(member, query as SearchQuery, source))
    return {
      data: getPage(sortByName(found, query.sort_order), query).map(member => getSearchRow(member, source)),
      total: found.length,
      participation_requests: services.listRequests(company.id).length,
    }
  },

  'GET companies/assigned_accounts_count': ({ account: actor, query }, services) => {
    // No fallback to the caller here: the id has to name the company.
    const members = services.listMembers(findCompany(services, actor, query.id).id)
    const departments = members.filter(({ type }) => type === AccountType.Department)
    return { data: { departments_count: departments.length, ...countMembers(members) } }
  },

  'GET departments/:uuid/assigned_users_count': ({ account: actor, params }, services) => {
    const { id, companyId } = findDepartment(services, actor, params.uuid)
    // Members are kept by company, so those of a department are picked out of its company's list.
    // Only business users among them are counted.
    return { data: countMembers(services.listMembers(companyId!).filter(({ departmentId }) => departmentId === id)) }
  },

  'GET departments/:uuid/other_company_departments': ({ account: actor, params }, services) => {
    const { id, companyId } = findDepartment(services, actor, params.uuid)
    // The department asked about is left out, as are those that aren't active.
    const others = services
      .listMembers(companyId!)
      .filter(other => other.type === AccountType.Department && other.status === 'active' && other.id !== id)
    return { data: sortByName(others).map(other => ({ name: other.details.fields.name, quorl_id: other.id })) }
  },
})
