import { billKinds } from '@rules/bill/kinds'
import { parameterDefaults, type ParameterCode, type ParameterEntry } from '@rules/parameters'
import { Refusal, text } from '../core/api'
import { collection, ofCurrentBook, sharedCollection, type Stored } from '../core/collection'
import { afterCommit, createBookData, currentBookId, faultOfData, removeBookData, withinBook } from '../core/database'
import { removePictures } from '../core/files'
import { keepThroughReset } from '../core/reset'
import { today } from '../core/time'
import { allPermissions, type Menu, type Operation, type Permissions } from '@rules/menus'
import { removeUser, users, type User } from './users'

/** Account books with the people who work in them, their roles and their parameters. */

declare module '../core/api' {
  interface Call {
    token: string
    user: User & Stored
    /** The account book that the request is about; the user belongs to it. */
    book: Book
    member: Member & Stored
  }
}

/** Whose books they are. */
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
}

/** How far a book has come. It lies with the figures, and changes with them or not at all. */
interface BookState {
  /** 1 enters opening data first, 2 opens at once; none while the way is not chosen. */
  openingWay?: 1 | 2
  opened?: boolean
  enableDate?: string
  defaultStorehouseId?: string
  /** The file that holds what the last reset has removed. */
  copyBeforeReset?: string
}

export type Book = Company & BookState & Stored

export interface Member {
  hmxAccountBookId: string
  userId: string
  /** 1 for the holder of the book. */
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
}

export interface Role {
  hmxAccountBookId: string
  roleName: string
  /** "admin" may do everything and cannot be narrowed. */
  roleCode: string
  orderCode?: string
  pinYinCode?: string
  backup?: string
  permissions: Permissions
  /** Where the role may work while the book keeps its warehouses apart; everywhere when it names none. */
  storehouseIds?: string[]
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
/** Deleted books whose files are still to be removed. */
const deletions = sharedCollection<{ bookId: string }>('deletion')

/** The members as bills and records name them: by the id of their user. */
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

export function createBook(companyName: string, holder: User & Stored) {
  const book = books.add({ companyName, currencyType: '1', registerDate: today() })
  createBookData(book.id)
  withinBook(book.id, () => {
    const admin = roles.add({ roleName: '管理员', roleCode: 'admin', permissions: {} })
    addMember(holder, { isLeader: 1, userRoleId: admin.id })
  })
  return book
}

export function addMember({ id: userId, realname, phone }: User & Stored, more: Partial<Member> = {}) {
  const usual = { isLeader: 0, isAllowLogin: 1, isResign: 0, userRoleId: '' }
  return members.add({ ...usual, userId, realname, phone, ...more })
}

/** The membership with which the user may work in the book. */
export function membership(userId: string, bookId: unknown) {
  const member = allMembers.first({ hmxAccountBookId: text(bookId), userId })
  const { madeIn } = users.get(userId) ?? {}
  const proved = !madeIn || madeIn === member?.hmxAccountBookId
  return member?.isAllowLogin === 1 && member.isResign !== 1 && proved ? member : undefined
}

/** A book whose data cannot be read says why. */
function bookOrFault(id: string): Book & { fault?: string } {
  try {
    return withinBook(id, currentBook)
  } catch (error) {
    console.error(`The account book ${id} cannot be read.`, error)
    const fault = error instanceof Refusal ? error.message : faultOfData(error)
    return { ...books.get(id)!, fault: fault ?? '这个账套暂时无法打开' }
  }
}

export const isReadable = (bookId: string) => !bookOrFault(bookId).fault

/** The membership in the book that the user has in use, as long as he can enter it. */
export function membershipInUse({ id, accountBookId }: User & Stored) {
  const member = membership(id, accountBookId)
  return member && isReadable(member.hmxAccountBookId) ? member : undefined
}

/** The books of the user, each with what the user is in it. */
export const booksOf = (userId: string) =>
  allMembers.find({ userId }).flatMap(({ hmxAccountBookId, isLeader }) => {
    const member = membership(userId, hmxAccountBookId)
    return member ? [{ ...bookOrFault(hmxAccountBookId), isLeader, isAllowLogin: 1 }] : []
  })

export const grantedBy = (role?: Role): Permissions =>
  role?.roleCode === 'admin' ? allPermissions : (role?.permissions ?? {})

export const permissionsOf = (member: Member) => grantedBy(allRoles.get(member.userRoleId))

export const may = (member: Member, menu: Menu, code: Operation) => Boolean(permissionsOf(member)[menu]?.includes(code))

/** The menu whose right shows what goods cost, and everything that tells it. */
export const costData = '查看商品成本价及经营数据'
export const seesCosts = (member: Member) => may(member, costData, 'view')

/** Some things belong to no single kind of bill. */
export const mayInSomeBill = (member: Member, ...codes: Operation[]) =>
  Object.values(billKinds).some(({ menu }) => codes.some((code) => may(member, menu, code)))

/** Nobody hands on a right that he does not hold himself. */
export function mayGive(member: Member, role: Role): boolean {
  const own = roles.get(member.userRoleId)
  if (own?.roleCode === 'admin') return true
  const { permissions = {}, storehouseIds } = own ?? {}
  // An older role may name operations that nobody asks for any more.
  const within = Object.entries(role.permissions).every(([menu, codes]) =>
    codes.every((code) => permissions[menu]?.includes(code) || !allPermissions[menu]?.includes(code)),
  )
  const inWarehouses = !storehouseIds || role.storehouseIds?.every((id) => storehouseIds.includes(id))
  return role.roleCode !== 'admin' && within && Boolean(inWarehouses)
}

export function refuseBeyond(member: Member, role: Role): void {
  if (!mayGive(member, role)) throw new Refusal(`角色“${role.roleName}”的权限超出了您自己的权限`)
}

/** As the book has set it, or as it holds until then. */
export function parameterEntry(code: ParameterCode): Required<ParameterEntry> {
  const usual = parameterDefaults[code]
  const { value = String(typeof usual === 'boolean' ? Number(usual) : usual), options = '' } =
    parameters.first({ code }) ?? {}
  return { code, value, options }
}

export function setParameter(code: ParameterCode, value: string, options = ''): void {
  parameters.remove({ code })
  parameters.add({ code, value, options })
}

export const parameter = (code: ParameterCode) => text(parameterEntry(code).value)

/** Whether a switch among the parameters of the book is on. */
export const isOn = (code: ParameterCode) => Number(parameter(code)) === 1

export const belongsToSomeBook = (userId: string) => allMembers.find({ userId }).some(({ isResign }) => isResign !== 1)

/** Whoever had the book in use has to choose another. An account that only this book has vouched for ends with it. */
function release({ userId, hmxAccountBookId }: Member): void {
  const user = users.get(userId)
  if (user?.madeIn && !belongsToSomeBook(userId)) removeUser(userId)
  else if (user?.accountBookId === hmxAccountBookId) users.change(userId, { accountBookId: '' })
}

/** For one whom no bill and no record names. */
export function removeMember(member: Member & Stored): void {
  members.remove({ id: member.id })
  release(member)
}

/** Runs at every start as well, in case a crash has come between a deletion and this. */
export function finishDeletions(): void {
  for (const { id, bookId } of deletions.find()) {
    removeBookData(bookId)
    removePictures(bookId)
    deletions.remove({ id })
  }
}

/** What stays of a member who leaves: bills may name him. */
const former = { isResign: 1, isAllowLogin: 0, userRoleId: '', phone: '', telephone: '', avatar: '', backup: '' }

/** The holder takes the book along, with all that it holds. */
export function leaveBook(member: Member & Stored): void {
  if (member.isLeader !== 1) {
    members.change(member.id, former)
    return release(member)
  }
  const bookId = currentBookId()
  members.find().forEach(removeMember)
  roles.remove({})
  books.remove({ id: bookId })
  deletions.add({ bookId })
  afterCommit(finishDeletions)
}

export const staffName = (id: string) => text(staff.get(id)?.realname)
