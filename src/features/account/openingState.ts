import { getAction } from '@/common/http/interface'
import { setOpenAccountType } from '@/common/utils/session'
import { showToast } from '@/platform/dialogs'
import { openingStates } from '@rules/openingStates'

/** Loads and stores the opening state of the current account book. It decides whether opening data can be changed. */
export async function loadOpeningState(): Promise<number | undefined> {
  const { success, message, result } = await getAction<{ value: unknown } | null>('/openAccount/getOpenAccountType', {})
  if (!success) return void showToast(message)
  const state = Number(result?.value ?? openingStates.notChosen)
  setOpenAccountType(state)
  return state
}
