# Builds for a browser or node: clang compiles, Emscripten's driver links. tools/make_toolchain makes the libraries.
set(CMAKE_SYSTEM_NAME Emscripten)  # its platform module lies beside this file
list(PREPEND CMAKE_MODULE_PATH ${CMAKE_CURRENT_LIST_DIR})
set(CMAKE_SYSTEM_PROCESSOR wasm32)
set(EMSCRIPTEN TRUE)

cmake_path(SET WEB_TOOLS NORMALIZE ${CMAKE_CURRENT_LIST_DIR})
cmake_path(SET TOOLCHAIN NORMALIZE ${CMAKE_CURRENT_LIST_DIR}/../../build/web-toolchain)
set(sysroot /usr/share/emscripten/cache/sysroot)

set(CMAKE_C_COMPILER clang-19)
set(CMAKE_CXX_COMPILER clang++-19)
set(CMAKE_C_COMPILER_TARGET wasm32-unknown-emscripten)
set(CMAKE_CXX_COMPILER_TARGET wasm32-unknown-emscripten)
set(CMAKE_AR /usr/lib/llvm-19/bin/llvm-ar CACHE FILEPATH "")
set(CMAKE_RANLIB /usr/lib/llvm-19/bin/llvm-ranlib CACHE FILEPATH "")
set(CMAKE_NM /usr/lib/llvm-19/bin/llvm-nm CACHE FILEPATH "")
set(CMAKE_SYSROOT ${sysroot})

# The processor is named because Debian's binaryen does not know all that clang uses of its own accord.
set(machine "-mcpu=mvp -mbulk-memory -mnontrapping-fptoint -msign-ext -mmutable-globals -fwasm-exceptions \
-mllvm -wasm-enable-sjlj")
set(CMAKE_C_FLAGS_INIT "${machine} -isystem ${TOOLCHAIN}/include")
set(CMAKE_CXX_FLAGS_INIT "${machine} -fno-threadsafe-statics -nostdinc++ -isystem ${TOOLCHAIN}/include/c++/v1 \
-isystem ${TOOLCHAIN}/include")

include(${CMAKE_CURRENT_LIST_DIR}/../libraries/search.cmake)
set(CMAKE_TRY_COMPILE_TARGET_TYPE STATIC_LIBRARY)

# Emscripten's own C++ library stays out.
set(link "${CMAKE_COMMAND} -E env EM_CONFIG=${WEB_TOOLS}/emscripten.py NODE_PATH=/usr/share/nodejs \
emcc -fwasm-exceptions -nostdlib++ -Wl,--undefined=main")
set(CMAKE_C_LINK_EXECUTABLE "${link} <LINK_FLAGS> <OBJECTS> -o <TARGET> <LINK_LIBRARIES>")
set(CMAKE_CXX_LINK_EXECUTABLE
    "${link} <LINK_FLAGS> <OBJECTS> -o <TARGET> <LINK_LIBRARIES> ${TOOLCHAIN}/lib/libc++.a")
