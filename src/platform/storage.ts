import { shallowReactive } from 'vue'
import { randomKey } from './randomKey'

/**
 * Key-value storage on the phone for JSON values. It is reactive: components follow changed values.
 *
 * The session belongs to the browser tab: a second tab can sign in as another user or choose another account book
 * without affecting the first. Its values are kept in sessionStorage, through which they survive a reload. The copy in
 * localStorage is for new tabs, and for the next start.
 *
 * Values that belong to the device are common to all tabs.
 */

/** The printer and its paper, the scanner handset, columns that are kept on the phone, reminders, adverts and updates. */
const deviceKeys = new RegExp(
  '^(latelyBluetooth|BLUETOOTH_DEVICE_ID|paperWidth|lineSpace|pdaAction|pdaValue|AreaData|AD_.+|update_.+' +
    '|autosave_template_refuse_reminders|.+LiePeiZhis?)$',
)
const isOfDevice = (key: string) => deviceKeys.test(key)

const entriesOf = (area: Storage) => Object.entries(area) as [string, string][]

function storedValues(): [string, string][] {
  const session = entriesOf(sessionStorage)
  return session.length
    ? [...session, ...entriesOf(localStorage).filter(([key]) => isOfDevice(key))]
    : entriesOf(localStorage)
}
const values = new Map(storedValues())

/** Counts the writes of each key. `get` reads the count, so that Vue tracks the dependency. */
const versions = shallowReactive(new Map<string, number>())
const markChanged = (key: string) => versions.set(key, (versions.get(key) ?? 0) + 1)

/** The key for the id of the session that owns the copy in localStorage. Only tabs of that session write to it. */
const ownerKey = 'keptSession'
const ownsStorage = () => (localStorage.getItem(ownerKey) ?? undefined) === values.get(ownerKey)

/** Writes a value. One that exceeds the quota is kept in memory only. */
function write(area: Storage, key: string, text: string) {
  try {
    area.setItem(key, text)
  } catch {
    area.removeItem(key)
  }
}

/** Where the value of a key is kept. */
function areasOf(key: string): Storage[] {
  if (isOfDevice(key)) return [localStorage]
  return ownsStorage() ? [sessionStorage, localStorage] : [sessionStorage]
}

function change(key: string, text: string | null) {
  if (text === null) values.delete(key)
  else values.set(key, text)
  markChanged(key)
}

// So that the tab keeps its session if another one changes the copy in localStorage before this one is reloaded.
values.forEach((text, key) => isOfDevice(key) || write(sessionStorage, key, text))

/** Takes over what another tab has changed. */
globalThis.addEventListener?.('storage', ({ key, newValue, storageArea }) => {
  if (key && storageArea === localStorage && isOfDevice(key)) change(key, newValue)
})

export const storage = {
  get<T>(key: string): T | undefined {
    versions.get(key)
    const text = values.get(key)
    if (text == null) return undefined
    try {
      return JSON.parse(text) as T
    } catch {
      return undefined
    }
  },

  set(key: string, value: unknown): void {
    if (value === undefined) return storage.remove(key)
    const text = JSON.stringify(value)
    areasOf(key).forEach((area) => write(area, key, text))
    change(key, text)
  },

  remove(key: string): void {
    areasOf(key).forEach((area) => area.removeItem(key))
    change(key, null)
  },

  /** Deletes all values but those of the device, since another user may sign in. */
  forgetSession: (): void => storage.keys().forEach((key) => isOfDevice(key) || storage.remove(key)),

  keys: (): string[] => [...values.keys()].filter((key) => key !== ownerKey),

  /** Loads a value that another tab may have written, if that tab belongs to the same session. */
  reload(key: string): void {
    const text = localStorage.getItem(key)
    if (text !== null && ownsStorage()) change(key, text)
  },

  /** Whether new tabs start with the session of this one: false once another has signed in or chosen a book. */
  isOwner: ownsStorage,

  /** Makes the session of this tab the one with which new tabs, and the next start, begin. */
  takeOwnership(): void {
    for (const [key] of entriesOf(localStorage)) if (!isOfDevice(key)) localStorage.removeItem(key)
    values.set(ownerKey, randomKey())
    write(localStorage, ownerKey, values.get(ownerKey)!)
    values.forEach((text, key) => areasOf(key).forEach((area) => write(area, key, text)))
  },
}
