/* For platforms without this header: musl's maths asks it for `hidden` alone, which CMakeLists.txt says for all. */
