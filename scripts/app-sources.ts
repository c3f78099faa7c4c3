/** The files and folders at the top of the repository that the built app depends on. */
export const appSources =
  /^(content|public|scripts|shared|src|index\.html|package(-lock)?\.json|tsconfig\.json|vite\.config\.ts|\.env.*)$/
