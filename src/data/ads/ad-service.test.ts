/*
 * Feeds `AdService` scripted replies to `getAds` and a fixed draw in place of chance. Fake
 * networks note in `shown` which of them was called and with which id, so the tests can tell the
 * choice from the text.
 */
import { expect, it, vi } from 'vitest'
import { writeReply } from '../../../shared/wire/wire'
import { connect } from '../../remote'
import { AdService } from './ad-service'

const entry = (provider: unknown, percent: unknown, banner = `b${provider}`) => ({
  provider,
  percent,
  data: { banner, full: `f${provider}` },
})

/**
 * Runs the ad service with these replies and returns what was shown. Each draw takes the given number
 * out of a hundred.
 */
async function serve(...replies: unknown[]) {
  const shown: string[] = []
  const note = (name: string) => async (id: string) => void shown.push(`${name} ${id}`)
  const removeBanner = async () => {}
  const networks = {
    adMob: { createBanner: note('banner'), removeBanner, showFull: note('full') },
    facebook: { createBanner: note('banner'), removeBanner, showFull: note('full') },
    unity: { showFull: note('full') },
  }
  const asked = vi.fn<typeof fetch>()
  for (const reply of replies) {
    const text = typeof reply === 'string' ? reply : JSON.stringify(reply)
    asked.mockResolvedValueOnce(new Response(writeReply('getAds', text)))
  }
  connect({ fetch: asked as never })
  let draw = 0
  const service = new AdService(networks, () => draw / 100)
  await service.loadAds()
  const take = async (number: number, show: 'showBanner' | 'showFull') => {
    draw = number
    // Without this, `bannerShown` would let only the first banner through.
    await service.closeAds()
    await service[show]()
    return shown.splice(0)
  }
  return { service, take, asked, shown }
}

it('chooses by the weights, in bands that differ between banners and full screens', async () => {
  const { take, service, shown } = await serve([entry(1, 50), entry(2, 30), entry(3, 20)])
  // Banners are shared by facebook with 30 and adMob with 50, so the draw is a share of 80: 37
  // percent is 29.6, within facebook's 30, and 38 percent is 30.4, beyond it.
  expect(await take(37, 'showBanner')).toEqual(['banner b2'])
  expect(await take(38, 'showBanner')).toEqual(['banner b1'])
  // Full screens go through facebook, unity and adMob in this order, so their bands are 0 to 29,
  // 30 to 49 and 50 to 99.
  expect(await take(29, 'showFull')).toEqual(['full f2'])
  expect(await take(30, 'showFull')).toEqual(['full f3'])
  expect(await take(49, 'showFull')).toEqual(['full f3'])
  expect(await take(50, 'showFull')).toEqual(['full f1'])
  await take(99, 'showBanner')
  await service.showBanner()
  expect(shown).toEqual([])
})

// Weights of zero, below zero or without a number all become 0, which leaves no band to hit.
it.each([
  ['no list', '{"provider":1}'],
  ['no JSON', '<html>'],
  ['weights of nothing', [entry(1, 0), entry(2, 'many'), entry(3, -5)]],
  ['unknown networks', [entry(0, 50), entry(9, 50), null, { provider: 1 }]],
])('shows nothing for %s', async (_, reply) => {
  const { take } = await serve(reply)
  expect([await take(0, 'showBanner'), await take(99, 'showFull')]).toEqual([[], []])
})

it('asks again until there is a place for banners', async () => {
  // The text 'null' counts as no id, so the second load asks again; the third finds one and
  // doesn't.
  const { asked, service } = await serve([entry(1, 50, 'null')], [entry(1, 50)])
  await service.loadAds()
  await service.loadAds()
  expect(asked).toHaveBeenCalledTimes(2)
})
