/**
 * The real address of a picture that records name by the app's own path, as in
 * "images/language/62.png". The app draws its pictures as SVG, wherever the page lies;
 * addresses of other places stay as they are.
 */
export function pictureAddress(path: string) {
  if (!path.startsWith('images/')) return path
  return import.meta.env.BASE_URL + path.replace(/\.(png|jpg|gif)$/, '.svg')
}
