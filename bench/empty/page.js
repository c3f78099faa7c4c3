// Starts the worker and sets the title when it replies.
new Worker('./worker.js', { type: 'module' }).onmessage = () => {
  document.title = 'open'
}
