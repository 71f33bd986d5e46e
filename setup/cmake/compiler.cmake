# Warnings, sanitizers, the linker and the compiler cache.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

find_program(CCACHE ccache)
if(CCACHE)
  # Work trees side by side share what any of them has compiled.
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_DEPEND=1 CCACHE_PCH_EXTSUM=1 CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

# A seed must give the same level with every compiler: no fused multiply-add, no reordering of sums.
add_compile_options(-Wall -Wextra -ffp-contract=off -pthread -ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)  # false alarms of g++ 12: in std::string, in lists of objects on the stack, and
                                        # where sources that are compiled together have unnamed namespaces
  add_compile_options(-Wno-restrict -Wno-dangling-pointer -Wno-subobject-linkage)
endif()
if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)  # else a stack trace takes seconds; g++ always writes them
  add_compile_options(-gdwarf-aranges)
endif()
add_compile_definitions(GLM_FORCE_LEFT_HANDED)

find_program(LLD ld.lld)
if(LLD)
  add_link_options(-fuse-ld=lld -Wl,-O0)  # doesn't merge equal strings, which takes half of the time
endif()

if(PUFFLEWICK_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer
                      -fno-sanitize=function)  # clang 14 can't build static routines with it
  add_link_options(-fsanitize=address,undefined)
endif()
