/*
 * Checks that IPv6 addresses are cut to their first four groups however they are written, while
 * IPv4 addresses and "::1" stay whole.
 */
import { expect, test } from 'vitest'
import { networkOf } from './network'

test.each([
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2::'],
  ['2001:db8:1:2::6', '2001:db8:1:2::'],
  ['2001:0DB8:0001:0002:0000:0000:0000:0006', '2001:db8:1:2::'],
  ['2001:db8:1:2::', '2001:db8:1:2::'],
  ['2001:db8::6', '2001:db8:0:0::'],
  ['2001:db8:0:0:3:4:5:6', '2001:db8:0:0::'],
  ['2001::2:3:4:5:6', '2001:0:0:2::'],
  ['fe80::1%eth0', 'fe80:0:0:0::'],
  ['::1', '::1'],
  ['::ffff:10.0.0.1', '10.0.0.1'],
  ['0:0:0:0:0:FFFF:0a00:0001', '10.0.0.1'],
  ['10.0.0.1', '10.0.0.1'],
  ['', ''],
])('a client at "%s" is counted as "%s"', (address, network) => {
  expect(networkOf(address)).toBe(network)
  // A result that is passed in again must stay the same, as "2001:db8:0:0::" does.
  expect(networkOf(network)).toBe(network)
})
