import { billKinds } from '@rules/bill/kinds'
import { parameterDefaults, type ParameterEntry } from '@rules/parameters'
import { text, type Call } from '../core/api'
import { collection, ofCurrentBook, sharedCollection, type Stored } from '../core/collection'
import { createBookData, currentBookId, transaction, withinBook } from '../core/database'
import { today } from '../core/time'
import { allPermissions, type Permissions } from './menus'
import { users, type User } from './users'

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
export interface Company {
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
export const parameters = collection<ParameterEntry>('parameter', ['code'])
const states = collection<BookState>('book_state')

/** The members as bills and records name them: by the id of their user. */
export const staff = {
  get(userId: string) {
    const member = members.first({ userId })
    return member && { ...member, id: member.userId }
  },
}

export const currentBook = (): Book => ({ ...states.first(), ...books.get(currentBookId())! })

/** Runs work in the book of a call and in one transaction. An answer starts in both, and is in neither after an `await`. */
export const workFor = <T>({ member }: Partial<Call>, work: () => T): T =>
  withinBook(member?.hmxAccountBookId, () => transaction(work))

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
    for (const [code, value] of Object.entries(parameterDefaults)) {
      const stored = typeof value === 'boolean' ? String(Number(value)) : String(value)
      parameters.add({ code, value: stored, options: '' })
    }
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
  return member?.isAllowLogin === 1 && member.isResign !== 1 ? member : undefined
}

/** The books that the user may enter, each with what the user is in it. */
export const booksOf = (userId: string) =>
  allMembers.find({ userId }).flatMap(({ hmxAccountBookId, isLeader }) => {
    const member = membership(userId, hmxAccountBookId)
    return member ? [{ ...withinBook(hmxAccountBookId, currentBook), isLeader, isAllowLogin: 1 }] : []
  })

export function permissionsOf(member: Member): Permissions {
  const role = allRoles.get(member.userRoleId)
  return role?.roleCode === 'admin' ? allPermissions : (role?.permissions ?? {})
}

export const may = (member: Member, menu: string, code: string) => Boolean(permissionsOf(member)[menu]?.includes(code))

/** The menu whose right shows what goods cost, and everything that tells it. */
export const costData = '查看商品成本价及经营数据'
export const seesCosts = (member: Member) => may(member, costData, 'view')

/** Some things belong to no single kind of bill. */
export const mayInSomeBill = (member: Member, ...codes: string[]) =>
  Object.values(billKinds).some(({ menu }) => codes.some((code) => may(member, menu, code)))

/** Nobody hands on a right that he does not hold himself. */
export function mayGive(member: Member, role: Role): boolean {
  const own = roles.get(member.userRoleId)
  if (own?.roleCode === 'admin') return true
  const { permissions = {}, storehouseIds } = own ?? {}
  const within = Object.entries(role.permissions).every(([menu, codes]) =>
    codes.every((code) => permissions[menu]?.includes(code)),
  )
  const inWarehouses = !storehouseIds || role.storehouseIds?.every((id) => storehouseIds.includes(id))
  return role.roleCode !== 'admin' && within && Boolean(inWarehouses)
}

export const parameter = (code: string) => text(parameters.first({ code })?.value)

/** Whether a switch among the parameters of the book is on. */
export const isOn = (code: string) => Number(parameter(code)) === 1

/** Leaves the book; the holder takes it along, and whoever had it in use has to choose another. */
export function leaveBook(book: Book & { id: string }, member: Member & { id: string }): void {
  const leaving = member.isLeader === 1 ? members.find({ hmxAccountBookId: book.id }) : [member]
  for (const { id, userId } of leaving) {
    members.remove({ id })
    if (users.get(userId)?.accountBookId === book.id) users.change(userId, { accountBookId: '' })
  }
  if (member.isLeader !== 1) return
  books.remove({ id: book.id })
  roles.remove({})
}
