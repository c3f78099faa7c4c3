/**
 * The address of one of the app's own pictures, given by a path such as "images/language/62.png". They
 * are drawn as SVG. Other addresses are returned unchanged.
 */
export function pictureAddress(path: string) {
  if (!path.startsWith('images/')) return path
  return import.meta.env.BASE_URL + path.replace(/\.(png|jpg|gif)$/, '.svg')
}
