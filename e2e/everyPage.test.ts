import { pages } from '@/pages'
import { test as anyTest, Phone } from './harness'

const test = anyTest
  .extend('signedIn', { scope: 'file' }, async ({ browser, server }) => {
    const phone = await Phone.start(browser, server.address)
    await phone.signIn()
    const memory = await phone.page.context().storageState()
    await phone.page.context().close()
    return memory
  })
  .extend('memory', ({ signedIn }) => signedIn)

test.concurrent.for([...pages.keys()])('%s opens without an error', async (path, { phone }) => {
  await phone.open(path)
  await phone.settles()
})
