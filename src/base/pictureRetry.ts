/** A picture that failed to load is requested again after this time, up to so many tries in all. */
export const PICTURE_RETRY_MS = 8000
export const PICTURE_TRIES = 3
