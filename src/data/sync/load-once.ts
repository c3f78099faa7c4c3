/**
 * Loads each value on first use and caches it. Simultaneous calls share one request, and a failed
 * request is repeated on the next call.
 */
export class LoadOnce<K, V> {
  private readonly values = new Map<K, Promise<V>>()

  constructor(private readonly load: (key: K) => Promise<V>) {}

  get(key: K): Promise<V> {
    const known = this.values.get(key)
    if (known) return known
    const loading = this.load(key)
    this.values.set(key, loading)
    loading.catch(() => {
      if (this.values.get(key) === loading) this.values.delete(key)
    })
    return loading
  }

  set(key: K, value: V) {
    this.values.set(key, Promise.resolve(value))
  }

  forget(key: K) {
    this.values.delete(key)
  }
}
