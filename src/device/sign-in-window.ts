const pauseMs = 300

/**
 * Opens a page of another service beside the app, and answers what it led back with: the query of the
 * first page of ours that shows there. Nothing when the learner closes it before.
 */
export async function askElsewhere(address: string, signal: AbortSignal) {
  const page = open(address, '_blank', 'popup,width=480,height=720')
  while (page && !page.closed && !signal.aborted) {
    const answer = queryOf(page)
    if (answer) {
      page.close()
      return new URLSearchParams(answer)
    }
    await new Promise(resolve => setTimeout(resolve, pauseMs))
  }
  page?.close()
  return undefined
}

/** As long as it shows somebody else's page, the browser doesn't tell. */
function queryOf(page: Window) {
  try {
    return page.location.origin === location.origin ? page.location.search : ''
  } catch {
    return ''
  }
}
