// setjmp as clang-19 asks for it; Debian's Emscripten is older. A buffer notes which call of which function waits, and
// at which of its setjmps.
#include <setjmp.h>
#include <stdint.h>

struct buffer {
    void* invocation;
    uint32_t label;
    struct {
        void* env;
        int value;
    } thrown;
};

_Static_assert(sizeof(struct buffer) <= sizeof(jmp_buf), "a jmp_buf holds all that setjmp notes");

void __wasm_setjmp(void* env, uint32_t label, void* invocation) {
    struct buffer* buffer = env;
    buffer->invocation = invocation;
    buffer->label = label;
}

uint32_t __wasm_setjmp_test(void* env, void* invocation) {
    const struct buffer* buffer = env;
    return buffer->invocation == invocation ? buffer->label : 0;
}

void __wasm_longjmp(void* env, int value) {
    struct buffer* buffer = env;
    buffer->thrown.env = env;
    buffer->thrown.value = value ? value : 1;
    __builtin_wasm_throw(1, &buffer->thrown);
}
