// Sets a global whose text, like this path, isn't ASCII.
globalThis.needle = '你好';
