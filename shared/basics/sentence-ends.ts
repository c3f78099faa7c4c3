/** What ends a sentence in front of a blank: also in Arabic, Urdu, Hindi, Burmese and Khmer. */
export const stops = '.?!؟۔।॥။។'

/** What ends a sentence without a blank, in Chinese and Japanese. */
export const wideStops = '。！？｡'
