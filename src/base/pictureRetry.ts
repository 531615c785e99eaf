/** Delay before a failed picture is requested again, and the number of requests in all. */
export const PICTURE_RETRY_MS = 8000
export const PICTURE_TRIES = 3
