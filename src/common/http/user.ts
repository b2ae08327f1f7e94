import { postAction, type Data, type Reply } from './interface'

/** The requests that are possible before signing in. */
export const login = <T>(data: Data): Promise<Reply<T>> => postAction('/sys/login', data)
export const register = (data: Data) => postAction<string>('/accountbookinfo/hmxAccountBook/register', data)
export const changePwd = (data: Data) => postAction('/accountbookinfo/hmxAccountBook/changePwdByCode', data)
/** A server that sends no messages says so with `isSent`. */
export const smsMessage = (data: Data) => postAction<{ isSent?: boolean } | null>('/sys/smsMessageNew', data)
