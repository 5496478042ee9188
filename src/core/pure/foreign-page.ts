/** Filters, proxies and captive networks answer in a server's place: with a page, whatever was asked for. Somebody's own page has a name that says so. */
export const isPage = ({ headers, url, redirected }: Response): boolean =>
  /^text\/html/i.test(headers.get('Content-Type') ?? '') && (redirected || !/\.html?(\?|$)/i.test(url))

/** The build ends each script and style with it. Neither a file that broke off nor a filter's own words get that far. */
export const LAST_LINE = '\n/* whole */\n'
