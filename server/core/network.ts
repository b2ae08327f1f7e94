import { isIPv6, SocketAddress } from 'node:net'

/**
 * The address by which a client is counted. One IPv6 connection has countless addresses, which share their first 64
 * bits, so only these remain. IPv4 addresses stay whole, also those written as IPv6.
 */
export function networkOf(address: string): string {
  if (!isIPv6(address)) return address
  const shortest = new SocketAddress({ address, family: 'ipv6' }).address
  if (shortest.startsWith('::')) return shortest.replace('::ffff:', '')
  // "::" stands for all zeros that are missing to eight groups.
  const zeros = ':0'.repeat(9 - shortest.split(':').length)
  const groups = shortest.replace('::', `${zeros}:`).split(':')
  return `${groups.slice(0, 4).join(':')}::`
}
