# Language, warnings, sanitizers and the compiler cache for all of our own code.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

add_library(suite_flags INTERFACE)
target_include_directories(suite_flags INTERFACE ${CMAKE_SOURCE_DIR})
target_compile_definitions(suite_flags INTERFACE QT_NO_FOREACH QT_NO_KEYWORDS)
# Warnings end only the build of the tests, whose compiler is known; .ci/run looks for those of the release.
target_compile_options(suite_flags INTERFACE -fPIC -Wall -Wextra $<$<BOOL:${SUITE_SANITIZE}>:-Werror>)
# Newer libraries deprecate what older ones have no successor for. Clang also blames us for what std::stable_sort calls.
target_compile_options(suite_flags INTERFACE -Wno-deprecated-declarations)
# g++ takes files that are compiled as one for headers, and blames the unnamed namespaces in them.
target_compile_options(suite_flags INTERFACE $<$<CXX_COMPILER_ID:GNU>:-Wno-subobject-linkage>)
# Nothing reads the flags or errno of arithmetic; unless told so, g++ vectorises no loop that compares or takes a root.
target_compile_options(suite_flags INTERFACE $<$<CXX_COMPILER_ID:GNU>:-fno-trapping-math>
    $<$<CXX_COMPILER_ID:GNU>:-fno-math-errno>)
# It would merge two turns of an outer loop, and then fail to vectorise the inner one.
target_compile_options(suite_flags INTERFACE $<$<CXX_COMPILER_ID:GNU>:-fno-loop-unroll-and-jam>)

option(SUITE_SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)
if(SUITE_SANITIZE)
    target_compile_options(suite_flags INTERFACE
        -fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
    target_link_options(suite_flags INTERFACE -fsanitize=address,undefined)
    target_compile_definitions(suite_flags INTERFACE SUITE_SANITIZE)
endif()

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/cmake/cached-compiler)
endif()

# Many test programs are linked with the whole image library.
find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()
