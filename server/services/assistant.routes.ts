/*
 * Answers a signed-in user's question from the help topics, and returns the conversation id that
 * was sent or a random one if it is empty.
 */
import { randomUUID } from 'node:crypto'
import { signedIn, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { answerTo } from './assistant'

const question = { msg: field.text('问题', 2000), conversationId: field.text('会话') }

export default {
  'GET /ai/chat': signedIn(({ data }) => {
    const { msg, conversationId } = read(question, data)
    return { answer: answerTo(msg), conversationId: conversationId || randomUUID() }
  }),
} satisfies Routes
