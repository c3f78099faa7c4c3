import type { FastifyInstance } from 'fastify'
import { EditionConfig } from '../../shared/editions/config'

/** What the phones' systems ask for before they let the app open links to this service. */
export interface PhoneApps {
  /** SHA-256 fingerprints of the certificates that the Android app is signed with. */
  readonly certificates: readonly string[]
  /** The id of the team that signs the app for iOS. */
  readonly team?: string
}

export const phoneApps = ({ ANDROID_CERTIFICATES = '', IOS_TEAM }: NodeJS.ProcessEnv) => ({
  certificates: ANDROID_CERTIFICATES.split(',').flatMap(part => part.trim() || []),
  team: IOS_TEAM,
})

/** Names the apps that belong to this service, where phones look for that. */
export function nameApps(server: FastifyInstance, { certificates, team }: PhoneApps) {
  const { androidPackage: id } = EditionConfig
  const android = {
    relation: ['delegate_permission/common.handle_all_urls'],
    target: {
      namespace: 'android_app',
      package_name: id,
      sha256_cert_fingerprints: certificates,
    },
  }
  const details = { appIDs: [`${team}.${id}`], components: [{ '/': '/', '?': 'question*' }] }
  if (certificates.length) server.get('/.well-known/assetlinks.json', () => [android])
  if (team) {
    server.get('/.well-known/apple-app-site-association', (_request, reply) =>
      reply.type('application/json').send({ applinks: { details: [details] } }),
    )
  }
}
