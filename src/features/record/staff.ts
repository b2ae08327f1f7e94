/*
 * Defines how the positions, roles and departments of the staff are requested, edited and picked.
 * Positions and roles are short lists that share three detail fields, while departments are a
 * category tree, described by the keys of its records. In each definition, `answer` turns the
 * chosen record into an event for the page that asked. The payload keys differ from event to
 * event, so a listener must read those of its own event.
 */
import { getAction, postAction, putAction } from '@/common/http/interface'
import type { CategoryKind } from './categoryKind'
import type { Field } from './recordKind'
import type { ShortKind } from './shortKind'

/** The positions, the roles and the departments of the staff. */

const details: Field[] = [
  { key: 'orderCode', label: '排 序 码', messageName: '排序码' },
  { key: 'pinYinCode', label: '拼 音 码', messageName: '拼音码' },
  { key: 'backup', label: '备 注', messageName: '备注' },
]

const post = '/post/hmxAccountBookPost'

export const positions: ShortKind = {
  title: '选择职务岗位',
  messageName: '职务岗位',
  nameKey: 'name',
  pinyinKey: 'pinYinCode',
  fields: [{ key: 'name', label: '名称', messageName: '名称', required: true }, ...details],
  list: () => getAction(`${post}/getByAccountBookId`, {}),
  // Only a position that already has an id goes to `editPost`. Both requests are POST.
  save: (position) => postAction(`${post}/${position.id ? 'editPost' : 'addPost'}`, position),
  remove: (id) => postAction(`${post}/delPost`, { id }),
  answer: ({ id, name }) => ({ event: 'position_select', payload: { poId: id, poName: name } }),
}

const role = '/role/hmxAccountBookRole'

export const roles: ShortKind = {
  title: '角色',
  messageName: '角色',
  nameKey: 'roleName',
  pinyinKey: 'pinYinCode',
  fields: [{ key: 'roleName', label: '名称', messageName: '角色名称', required: true }, ...details],
  list: () => getAction(`${role}/list`, {}),
  // Unlike a position, a changed role is sent with PUT, and only a new one with POST.
  save: (record) => (record.id ? putAction(`${role}/edit`, record) : postAction(`${role}/add`, record)),
  remove: (id) => postAction(`${role}/delete`, { id }),
  answer: ({ id, roleName }) => ({ event: 'rule_select', payload: { rid: id, rname: roleName } }),
}

/**
 * The most characters of a department's name that an answer carries. The id always goes whole.
 */
const longestName = 5

/**
 * The slot `sort` holds the remark here: its key is `backup` and its label 备注.
 */
export const departments: CategoryKind = {
  title: '选择部门',
  menu: '员工信息',
  search: '请输入部门\\编码\\拼音码',
  path: '/dept/hmxAccountBookDept',
  list: 'getDeptByAbId',
  edit: 'PUT',
  remove: 'POST',
  fields: { parent: 'parentId', name: 'deptName', code: 'deptCode', pinyin: 'pinYinCode', sort: 'backup' },
  labels: {
    messageName: '部门',
    subcategories: '部门',
    dialogTitle: '所属部门',
    removeTitle: '删除确认',
    removeButton: '确定',
    parent: '上级部门',
    name: '部门名称',
    code: '部门编码',
    sort: '备 注',
  },
  tapAnswers: true,
  all: { id: '', name: '部门' },
  answer(from = '', deptId, name) {
    // A name of seven characters loses its last two, and a shorter one than the limit stays as it
    // is.
    const deptName = name.slice(0, longestName)
    if (from === 'companyadd') return { event: 'companyadd-dept', payload: { deptId, deptName } }
    // Any other origin, and also a missing one, leads to `department_staff`.
    const inForm = from === 'deptlist' || from === 'deptByMove'
    return { event: inForm ? 'department_select' : 'department_staff', payload: { from, deptId, deptName } }
  },
}
