import { EditionConfig } from '../../../shared/editions/config'
import type { Id } from '../../../shared/records/fields'
import { pictureAddress } from '../../core/picture-address'

/** Markup by the sign at the start of a line. */
const markup: Readonly<Record<string, (line: string) => string>> = {
  '#': title => `<p><b style="color:#000080;font-size:1.25em">${title}</b></p>`,
  '=': task => `<p><b style="color:#8B4513">${task}</b></p>`,
  _: heading => `<p><b><u>${heading}</u></b></p>`,
  '!': point => `<p><b style="color:#B22222">${point}</b></p>`,
  '*': item => `<p>♦ ${item}</p>`,
  '~': example => `<p><i>${example}</i></p>`,
  '@': path => `<p><img src="${pictureAddress(path)}" alt="" width="280" height="210"></p>`,
  '>': address => `<p><a href="${address}" target="_blank" rel="noopener">${address}</a></p>`,
}

/** The advice for the exam that the edition prepares for, by topic id. */
async function loadTips(): Promise<Readonly<Record<Id, string>>> {
  if (EditionConfig.examTips === 'toeic') {
    return (await import('./toeic-tips')).toeicTips
  }
  if (EditionConfig.examTips === 'ielts') {
    return (await import('./ielts-tips')).ieltsTips
  }
  return {}
}

/** The page of exam advice for a topic, as HTML. Most editions and topics have none. */
export async function tipsPage(topicId: Id | undefined) {
  const pages = await loadTips()
  return pages[topicId ?? '']?.trim().split('\n').map(toHtml).join('\n')
}

function toHtml(line: string) {
  return markup[line.charAt(0)]?.(line.slice(2)) ?? `<p>${line}</p>`
}
