/*
 * Checks that networkOf keeps the first four groups of an IPv6 address, and the whole of one that
 * contains an IPv4 address.
 */
import { expect, test } from 'vitest'
import { networkOf } from './attempts'

test('all addresses of one house count together, those of others apart', () => {
  expect(networkOf('2001:db8:1:2:3:4:5:6')).toBe(networkOf('2001:db8:1:2::7'))
  // Both become 2001:db8:0:0, since zeros fill up missing groups.
  expect(networkOf('2001:db8::1')).toBe(networkOf('2001:db8:0:0:8::'))
  expect(networkOf('2001:db8:1:2::7')).not.toBe(networkOf('2001:db8:1:3::7'))
  expect(networkOf('::ffff:192.0.2.1')).not.toBe(networkOf('::ffff:192.0.2.2'))
})
