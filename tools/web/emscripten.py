# What Emscripten's driver reads first (EM_CONFIG): Debian's driver, C library and JavaScript, with a clang that knows
# C++20.
EMSCRIPTEN_ROOT = '/usr/share/emscripten'
BINARYEN_ROOT = '/usr'
LLVM_ROOT = '/usr/lib/llvm-19/bin'
LLVM_ADD_VERSION = ''
CLANG_ADD_VERSION = ''
NODE_JS = ['node', '--no-experimental-fetch']
FROZEN_CACHE = True
