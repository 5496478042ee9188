/** Filters, proxies and captive networks answer in a server's place: with a page, whatever was asked for. Somebody's own page has a name that says so. */
export const isPage = ({ headers, url, redirected }: Response): boolean =>
  /^text\/html/i.test(headers.get('Content-Type') ?? '') && (redirected || !/\.html?(\?|$)/i.test(url))
