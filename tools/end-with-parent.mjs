// Loaded before the application when a tool starts it: the input closes when the tool has gone, however it ended.
process.stdin.on('end', () => process.kill(process.pid, 'SIGTERM')).resume()
process.stdin.unref()
