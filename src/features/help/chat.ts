/*
 * Keeps a conversation with the help assistant in storage and sends each question together with
 * the id and answer of an earlier reply. The state tells whether a question is waiting, answered
 * or failed.
 */
import { getAction, RequestFailed } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { storage } from '@/platform/storage'
import { computed, ref } from 'vue'

interface ChatMessage {
  from: 'ai' | 'user'
  value?: string
  answer?: string
  conversationId?: string
}

const greeting: ChatMessage = {
  from: 'ai',
  value: '您好，有什么我可以帮您的吗？我们很乐意回答您关于产品功能或任何其他方面的问题！',
  answer: '',
  conversationId: '',
}

/** The conversation with the help assistant. It is cleared when the application starts. */
export function useChat() {
  const history = computed(() => storage.get<ChatMessage[]>('ai-message') ?? [])
  const append = (message: ChatMessage) => storage.set('ai-message', [...history.value, message])
  const state = ref<'ready' | 'waiting' | 'failed'>('ready')
  if (!history.value.length) append(greeting)

  async function ask(msg: string) {
    // The question is stored before the request, so it stays in the history even if no answer
    // comes.
    append({ from: 'user', value: msg })
    state.value = 'waiting'
    // Questions carry no conversation id, so this finds the latest message that has one.
    const { conversationId, answer } = history.value.filter((message) => message.conversationId).at(-1) ?? {}
    const request = { msg, conversationId, answer, userId: getAccountBookId() }
    const reply = await getAction<Partial<ChatMessage> | null>('/ai/chat', request).catch((error) => {
      if (!(error instanceof RequestFailed)) throw error
    })
    state.value = reply?.success ? 'ready' : 'failed'
    // `from` and `value` follow the spread, so they win over fields of the reply.
    if (reply?.success) append({ ...reply.result, from: 'ai', value: reply.result?.answer })
  }

  return { history, state, ask }
}
