import { invoiceKinds } from '@rules/bill/invoice'
import { billKinds } from '@rules/bill/kinds'
import { parameterDefaults, type ParameterCode, type ParameterEntry } from '@rules/parameters'
import { Refusal, text } from '../core/api'
import { requireFree } from '../core/busyBooks'
import { collection, ofCurrentBook, sharedCollection, type Stored } from '../core/collection'
import { Moved } from '../core/longWork'
import { afterCommit, createBookData, currentBookId, faultOfData, removeBookData, withinBook } from '../core/database'
import { removePictures } from '../core/files'
import { keepThroughReset } from '../core/reset'
import { today } from '../core/time'
import { allPermissions, printRightOf, withEntries, type Menu, type Operation, type Permissions } from '@rules/menus'
import { removeUser, users, type User } from './users'

/** Account books with their members, roles, permissions and parameters. */

declare module '../core/api' {
  interface Call {
    token: string
    user: User & Stored
    /** The account book of the request, of which the user is a member. */
    book: Book
    member: Member & Stored
  }
}

/** The company that the account book belongs to. Stored in the shared database. */
interface Company {
  companyName: string
  currencyType: string
  registerDate: string
  avatar?: string
  taxpayerIdentificationNumber?: string
  phoneNumber?: string
  address?: string
  bankOfDeposit?: string
  accountNumber?: string
  accountName?: string
  fax?: string
  revision?: number
  draft?: string
}

/** The opening state of an account book. Stored in its own database, to change in one transaction with its data. */
interface BookState {
  /** 1: with opening balances, 2: at once without any; missing until the user has chosen. */
  openingWay?: 1 | 2
  opened?: boolean
  enableDate?: string
  defaultStorehouseId?: string
  /** The file name of the backup made before the last reset. */
  copyBeforeReset?: string
}

export type Book = Company & BookState & Stored

export interface Member {
  hmxAccountBookId: string
  /** The page that has sent the request shows no costs, since he did not have the right when it was opened. */
  hidesCosts?: boolean
  userId: string
  /** 1 for the owner of the account book, else 0. */
  isLeader: number
  isAllowLogin: number
  isResign: number
  userRoleId: string
  userDeptId?: string
  userPostId?: string
  realname: string
  pinYinCode?: string
  phone: string
  telephone?: string
  avatar?: string
  backup?: string
  revision?: number
  draft?: string
}

export interface Role {
  hmxAccountBookId: string
  roleName: string
  /** "admin" for the administrator role, which always has all permissions. */
  roleCode: string
  orderCode?: string
  pinYinCode?: string
  backup?: string
  permissions: Permissions
  /** The warehouses that the role may use, if the book restricts them by role. All if missing. */
  storehouseIds?: string[]
  /** Counts the changes of its rights. */
  revision?: number
  draft?: string
}

export const books = sharedCollection<Company>('book', ['companyName'])
const allMembers = sharedCollection<Member>('member', [
  'hmxAccountBookId,userId',
  'userId',
  'userDeptId',
  'userPostId',
  'userRoleId',
])
const allRoles = sharedCollection<Role>('role', ['hmxAccountBookId,roleCode'])

export const members = ofCurrentBook(allMembers)
export const roles = ofCurrentBook(allRoles)
const parameters = collection<ParameterEntry>('parameter', ['code'])
keepThroughReset('parameter')
const states = collection<BookState>('book_state')
/** Deleted account books whose files must still be removed. */
const deletions = sharedCollection<{ bookId: string }>('deletion')

/** Members by their user id, with which bills and records refer to them. */
export const staff = {
  get(userId: string) {
    const member = members.first({ userId })
    return member && { ...member, id: member.userId }
  },
}

export const currentBook = (): Book => ({ ...states.first(), ...books.get(currentBookId())! })

export function changeBookState(changes: BookState): Book {
  states.change((states.first() ?? states.add({})).id, changes)
  return currentBook()
}

export function createBook(companyName: string, owner: User & Stored) {
  const book = books.add({ companyName, currencyType: '1', registerDate: today() })
  createBookData(book.id)
  withinBook(book.id, () => {
    const admin = roles.add({ roleName: '管理员', roleCode: 'admin', permissions: {} })
    addMember(owner, { isLeader: 1, userRoleId: admin.id })
  })
  return book
}

export function addMember({ id: userId, realname, phone }: User & Stored, more: Partial<Member> = {}) {
  const defaults = { isLeader: 0, isAllowLogin: 1, isResign: 0, userRoleId: '' }
  return members.add({ ...defaults, userId, realname, phone, ...more })
}

/** The membership of a user in an account book; undefined if he may not sign in to it or has left. */
export function membership(userId: string, bookId: unknown) {
  const member = allMembers.first({ hmxAccountBookId: text(bookId), userId })
  const { madeIn } = users.get(userId) ?? {}
  const isConfirmed = !madeIn || madeIn === member?.hmxAccountBookId
  return member?.isAllowLogin === 1 && member.isResign !== 1 && isConfirmed ? member : undefined
}

/** An account book or, if its database cannot be read, the company data with the reason in `fault`. */
function bookOrFault(id: string): Book & { fault?: string } {
  try {
    return withinBook(id, currentBook)
  } catch (error) {
    if (error instanceof Moved) throw error
    console.error(`The account book ${id} cannot be read.`, error)
    const fault = error instanceof Refusal ? error.message : faultOfData(error)
    return { ...books.get(id)!, fault: fault ?? '这个账套暂时无法打开' }
  }
}

export const isReadable = (bookId: string) => !bookOrFault(bookId).fault

/** The membership in the account book that the user last worked in, if he still may and its data has no fault. */
export function membershipInUse({ id, accountBookId }: User & Stored) {
  const member = membership(id, accountBookId)
  return member && !bookOrFault(member.hmxAccountBookId).fault ? member : undefined
}

/** All account books that the user may work in, each with whether he is its owner. */
export const booksOf = (userId: string) =>
  allMembers.find({ userId }).flatMap(({ hmxAccountBookId, isLeader }) => {
    const member = membership(userId, hmxAccountBookId)
    return member ? [{ ...bookOrFault(hmxAccountBookId), isLeader, isAllowLogin: 1 }] : []
  })

/** What a role allows. Roles that were saved by an older version lack some of the entries that belong to their menus. */
export const grantedBy = (role?: Role): Permissions =>
  role?.roleCode === 'admin' ? allPermissions : withEntries(role?.permissions ?? {})

export const permissionsOf = (member: Member) => grantedBy(allRoles.get(member.userRoleId))

export const may = (member: Member, menu: Menu, code: Operation) => Boolean(permissionsOf(member)[menu]?.includes(code))

/** The permission to see cost prices, and figures such as profit from which they could be derived. */
export const costData = '查看商品成本价及经营数据'
export const seesCosts = (member: Member) => !member.hidesCosts && may(member, costData, 'view')

/** Whether a member has one of the operations for any type of bill, for functions that all bills share. */
export const mayInSomeBill = (member: Member, ...codes: Operation[]) =>
  Object.values(billKinds).some(({ menu }) => codes.some((code) => may(member, menu, code)))

const printedMenus = [...Object.values(billKinds), ...Object.values(invoiceKinds)].map(({ menu }) => menu)

/** Whether a member may print any bill or invoice. */
export const mayPrint = (member: Member) => printedMenus.some((menu) => may(member, menu, printRightOf(menu)))

/** Whether a member may assign a role: only if he has all its permissions and warehouses himself. */
export function mayAssign(member: Member, role: Role): boolean {
  const ownRole = roles.get(member.userRoleId)
  if (ownRole?.roleCode === 'admin') return true
  const [permissions, storehouseIds] = [grantedBy(ownRole), ownRole?.storehouseIds]
  // Old roles may contain operations that no longer exist; these are ignored.
  const hasPermissions = Object.entries(role.permissions).every(([menu, codes]) =>
    codes.every((code) => permissions[menu]?.includes(code) || !allPermissions[menu]?.includes(code)),
  )
  const hasWarehouses = !storehouseIds || role.storehouseIds?.every((id) => storehouseIds.includes(id))
  return role.roleCode !== 'admin' && hasPermissions && Boolean(hasWarehouses)
}

export function requireMayAssign(member: Member, role: Role): void {
  if (!mayAssign(member, role)) throw new Refusal(`角色“${role.roleName}”的权限超出了您自己的权限`)
}

/** A parameter of the account book, or its default value. */
export function parameterEntry(code: ParameterCode): Required<ParameterEntry> {
  const fallback = parameterDefaults[code]
  const { value = String(typeof fallback === 'boolean' ? Number(fallback) : fallback), options = '' } =
    parameters.first({ code }) ?? {}
  return { code, value, options }
}

export function setParameter(code: ParameterCode, value: string, options = ''): void {
  parameters.remove({ code })
  parameters.add({ code, value, options })
}

export const parameter = (code: ParameterCode) => text(parameterEntry(code).value)

/** Whether a parameter that is a switch is on. */
export const isOn = (code: ParameterCode) => Number(parameter(code)) === 1

export const belongsToSomeBook = (userId: string) => allMembers.find({ userId }).some(({ isResign }) => isResign !== 1)

/**
 * Updates the account of a user who has left the book: he must choose another book. An account that was created by the
 * staff of a book, and never confirmed by SMS code, is deleted when it belongs to no book any more.
 */
function updateLeftUser({ userId, hmxAccountBookId }: Member): void {
  const user = users.get(userId)
  if (user?.madeIn && !belongsToSomeBook(userId)) removeUser(userId)
  else if (user?.accountBookId === hmxAccountBookId) users.change(userId, { accountBookId: '' })
}

/** Deletes a member. Only for members to whom no bill or record refers; others leave with `leaveBook`. */
export function removeMember(member: Member & Stored): void {
  members.remove({ id: member.id })
  updateLeftUser(member)
}

/** Removes the files of deleted account books. Also runs at every start, in case of a crash after a deletion. */
export function finishDeletions(): void {
  for (const { id, bookId } of deletions.find()) {
    removeBookData(bookId)
    removePictures(bookId)
    deletions.remove({ id })
  }
}

/** The fields that are cleared when a member leaves. His record and name stay, since bills may refer to him. */
const clearedFields = { isResign: 1, isAllowLogin: 0, userRoleId: '', phone: '', telephone: '', avatar: '', backup: '' }

/** Removes a member from the account book. If he is its owner, the whole book is deleted. */
export function leaveBook(member: Member & Stored): void {
  if (member.isLeader !== 1) {
    // An editor of the member that is still open must not let him in again.
    members.change(member.id, { ...clearedFields, revision: (member.revision ?? 0) + 1, draft: '' })
    return updateLeftUser(member)
  }
  const bookId = currentBookId()
  requireFree(bookId)
  members.find().forEach(removeMember)
  roles.remove({})
  books.remove({ id: bookId })
  deletions.add({ bookId })
  afterCommit(finishDeletions)
}

export const staffName = (id: string) => text(staff.get(id)?.realname)
