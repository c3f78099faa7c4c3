/** How formulas in TeX are found and read, as settings of MathJax. The packer checks them in the same way. */
export const tex = {
  inlineMath: [
    ['$', '$'],
    ['\\(', '\\)'],
  ],
  // These extensions need fonts that the app doesn't include.
  autoload: { bbm: [], bboldx: [], dsfont: [], mhchem: [] },
}
