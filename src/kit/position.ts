import type { Kit, LocationFailure } from './types'

/** Indoors, finding the position can take a while. A position that is up to five minutes old is accepted, too. */
const TIMEOUT_MS = 10_000

export const getPosition: Kit['getPosition'] = () =>
  new Promise((resolve, reject) => {
    const fail = (code: LocationFailure['code']) => reject({ code } satisfies LocationFailure)
    if (!navigator.geolocation) return fail(2)
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) => resolve({ latitude, longitude }),
      ({ code, PERMISSION_DENIED }) => fail(code === PERMISSION_DENIED ? 22 : 2),
      { timeout: TIMEOUT_MS, maximumAge: 5 * 60_000 },
    )
  })
